/*
 * Gives a parsed CFF table the interface of a font program, with glyphs addressed by number.
 * OpenTypeFontBlob holds one of these for the "CFF " table of its font and reaches through cff()
 * for the table itself.
 */
#pragma once

#include <unordered_map>

#include "base/support/once.h"
#include "draw/pdf-interpret/font/program.h"

namespace pdf_interpret::font {

class CffFontBlob final : public FontProgram {
 public:
  explicit CffFontBlob(pdf_font::font::cff::Table table)
      : FontProgram(Format::Cff), table_(std::move(table)) {}

  geometry::Path outline_glyph(uint32_t glyph) const override;
  bool is_broken(uint32_t glyph) const override;
  std::optional<float> advance(uint32_t glyph) const override;
  std::optional<std::string> glyph_text(uint32_t glyph) const override;
  std::optional<uint32_t> glyph_by_name(std::string_view name) const override;
  std::optional<uint32_t> glyph_by_character(char32_t character) const override;
  std::optional<std::string_view> built_in_name(uint8_t code) const override;
  // Never null here. The pointer leads into this object, so it must not outlive it.
  const pdf_font::font::cff::Table* cff() const override { return &table_; }

 private:
  pdf_font::font::cff::Table table_;
  // The glyph numbers are held in 16 bits, narrower than the uint32_t of the interface.
  support::Once<std::unordered_map<char32_t, uint16_t>> glyphs_by_character_;
};

}  // namespace pdf_interpret::font
