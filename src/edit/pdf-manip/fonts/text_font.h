#pragma once

#include <compare>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "edit/pdf-manip/model.h"
#include "fonts/font-data/standard_font.h"

namespace pdf_manip {

// A font for text that is added to a document, in one of the Latin standard faces. Text within
// WinAnsiEncoding is shown in the face that every viewer has. Other text takes a subset of the
// built-in substitute, which has the Latin, Greek and Cyrillic letters, and is embedded.
class TextFont {
 public:
  // Whether the faces have the character. Any white space counts as a space.
  static bool has(char32_t character);
  // Text as it is to be drawn, with its line ends: letters and accents are composed, and a tab is a
  // blank.
  static std::string drawable(std::string_view text);
  // Nothing if they lack a letter or digit of `text`. Any other sign that they lack is a box.
  static std::optional<TextFont> for_text(std::string_view text, font_data::StandardFont face);

  // The codes of `text`, or of a part of it.
  std::string encode(std::string_view text) const;
  // In thousandths of the font size.
  uint64_t width(std::string_view text) const;
  // What the resources are to hold: the font's dictionary, or a reference to it. An embedded font
  // shows just these characters.
  Object add_to(Document& document, const std::set<char32_t>& characters) const;

  friend auto operator<=>(const TextFont&, const TextFont&) = default;

 private:
  TextFont(font_data::StandardFont face, bool is_embedded)
      : face_(face), is_embedded_(is_embedded) {}

  font_data::StandardFont face_;
  bool is_embedded_;
};

}  // namespace pdf_manip
