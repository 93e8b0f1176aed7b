#pragma once

#include <cstdint>
#include <string_view>

#include "fonts/font-data/standard_font.h"

namespace tavorine_forms {

// A face in which field values are drawn: one of the four styles of Helvetica or Times, or Courier.
// Codes are those of WinAnsiEncoding, and widths thousandths of the font size.
class StandardFace {
 public:
  // The nearest to a font's own name, or to a customary resource name such as "HeBo".
  static StandardFace from_font_name(std::string_view name);

  std::string_view base_font() const { return postscript_name(font_); }
  uint16_t glyph_width(uint8_t code) const;
  uint64_t total_width(std::string_view codes) const;
  // In the units of `size`.
  float text_width(std::string_view codes, float size) const {
    return static_cast<float>(total_width(codes)) * size / 1000;
  }

 private:
  StandardFace(font_data::StandardFont font) : font_(font) {}

  font_data::StandardFont font_;
};

}  // namespace tavorine_forms
