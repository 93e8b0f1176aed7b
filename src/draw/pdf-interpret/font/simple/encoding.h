#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "fonts/font-data/encoding.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret::font {

// The /Encoding of a simple font. The names it gives live as long as it does.
class FontEncoding {
 public:
  explicit FontEncoding(const pdf_syntax::Dict& font);

  font_data::Encoding base() const { return base_; }
  // Whether all is left to the font program.
  bool is_built_in() const { return base_ == font_data::Encoding::BuiltIn && names_.empty(); }

  std::optional<std::string_view> difference(uint8_t code) const;
  // By the differences, or else the base encoding.
  std::optional<std::string_view> glyph_name(uint8_t code) const;

 private:
  void read_differences(const pdf_syntax::Array& differences);

  font_data::Encoding base_;
  std::vector<pdf_syntax::Name> names_;
  std::array<uint16_t, 256> places_{};  // in `names_`, counted from 1
};

}  // namespace pdf_interpret::font
