#pragma once

#include <unordered_map>

#include "edit/pdf-redact/plan/removal.h"
#include "edit/pdf-redact/tounicode.h"

namespace pdf_redact {

// Adds what a font states of one of its codes, if anything.
void add_stated_text(const pdf_manip::text_run::Font& font, const pdf_manip::text_run::Code& code,
                     tounicode::CodeTexts& texts);

// What redacted pages go on to show in the fonts whose glyphs some viewer finds by /ToUnicode.
// Without these texts the rest of the page would vanish there. Borrows the fonts.
class ShownTexts {
 public:
  void note(const Scan& scan, const Choice& removed);
  // Null for any other font, and for one of which those pages show nothing.
  const tounicode::CodeTexts* of(const Lookup& font) const;

 private:
  struct OfFont {
    bool is_drawn_by_text = false;
    std::unordered_map<const pdf_manip::text_run::Code*, bool> is_shown;
    tounicode::CodeTexts texts;
  };

  std::unordered_map<const Dictionary*, OfFont> fonts_;
};

}  // namespace pdf_redact
