// Words under an /ActualText of nothing but blanks. Some editors of PDF files move text there, and
// it stays in sight.
#pragma once

#include <string>
#include <vector>

#include "draw/pdf-interpret/draw_mode.h"
#include "draw/pdf-interpret/font/glyph.h"

namespace pdf_engine::text {

// Tells which of these texts are to be passed over. What comes under one shows that too late for
// its first letters, so a page that has any is read twice.
class BlankActualTexts {
 public:
  // At the start of each /ActualText of the page. Whether to pass it over.
  bool start(const std::string& text);
  // The last one ends. Returns the same of it.
  bool end();
  // Takes a glyph under those that are not passed over.
  void add(const pdf_interpret::font::Glyph& glyph, const pdf_interpret::GlyphDrawMode& mode);

  // At the end of the page. Whether it is to be read again, with this.
  bool start_again();

 private:
  struct Open {
    size_t number;
    bool is_passed_over;
    char32_t last_letter = 0;
  };

  void add_letter(char32_t letter);

  std::vector<bool> have_words_;  // by their numbers
  size_t next_ = 0;
  std::vector<Open> open_;  // those around the current glyph, up to the first text of another kind
  size_t others_ = 0;       // that one and those within it
};

}  // namespace pdf_engine::text
