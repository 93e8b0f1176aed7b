// Which fonts of a page are one typeface. Word processors draw one word in several of them: in
// subsets, or in one font object for Latin letters and another one for Chinese letters.
#pragma once

#include <map>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "edit/pdf-manip/scan/scan.h"

namespace pdf_manip::text_edit {

// Borrows the fonts and names of the scan. Not for several threads at once.
class Typefaces {
 public:
  explicit Typefaces(const text_run::Scan& scan);

  bool are_one(const text_run::Font& first, const text_run::Font& second) const;
  // The letter in this font or else, unless it is a blank or needs one font, in another one of the
  // typeface. Null if none has it.
  const text_run::Code* code_for(const text_run::Font& font, char32_t letter) const;
  // By which some content of the page selects the font. Empty if only `gs` does.
  std::string_view resource_name(const text_run::Font& font) const;

 private:
  struct Membership {
    size_t typeface;
    std::string_view resource_name;
  };

  std::unordered_map<const text_run::Font*, Membership> fonts_;
  std::vector<std::vector<const text_run::Font*>> typefaces_;
  // What was sought in all fonts of a typeface.
  mutable std::map<std::pair<size_t, char32_t>, const text_run::Code*> codes_;
};

// Whether its letters join, as in Arabic. Each then has several forms, which are told apart within
// one font only.
bool needs_one_font(std::u32string_view text);

}  // namespace pdf_manip::text_edit
