/*
 * Wraps a parsed Type 1 table as a font program. The table is owned here, and lookups by name
 * return the index of a charstring, which the other methods take back as the glyph number.
 */
#pragma once

#include "draw/pdf-interpret/font/program.h"
#include "fonts/pdf-font/font/type1/table.h"

namespace pdf_interpret::font {

// Its glyphs are numbered in the order of their charstrings.
class Type1FontBlob final : public FontProgram {
 public:
  explicit Type1FontBlob(pdf_font::font::type1::Table table)
      : FontProgram(Format::Type1), table_(std::move(table)) {}

  geometry::Path outline_glyph(uint32_t glyph) const override;
  bool is_broken(uint32_t glyph) const override;
  std::optional<float> advance(uint32_t glyph) const override;
  std::optional<std::string> glyph_text(uint32_t glyph) const override;
  std::optional<uint32_t> glyph_by_name(std::string_view name) const override;
  std::optional<uint32_t> glyph_by_character(char32_t character) const override;
  std::optional<std::string_view> built_in_name(uint8_t code) const override;

 private:
  // Turns a glyph number into the key that the table wants; numbers out of range become ".notdef".
  std::string_view name_of(uint32_t glyph) const;

  pdf_font::font::type1::Table table_;
};

}  // namespace pdf_interpret::font
