/*
 * Presents an sfnt font as a font program, with an optional CFF program inside that takes over
 * outlines, damage checks and glyph names where it exists. The members wrapped in Once are filled
 * from const methods, and depend on the face, which is set in the constructor.
 */
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/support/once.h"
#include "draw/pdf-interpret/font/format/cff.h"
#include "fonts/sfnt/glyph_reader.h"

namespace pdf_interpret::font {

class OpenTypeFontBlob final : public FontProgram {
 public:
  explicit OpenTypeFontBlob(sfnt::Face face);

  bool has_outlines() const override { return cff_ || reader().is_readable(); }
  geometry::Path outline_glyph(uint32_t glyph) const override;
  // Damage is reported only for CFF outlines; without a CFF program this is always false.
  bool is_broken(uint32_t glyph) const override { return cff_ && cff_->is_broken(glyph); }
  std::optional<float> advance(uint32_t glyph) const override;
  std::optional<std::string> glyph_text(uint32_t glyph) const override;
  std::optional<uint32_t> glyph_by_name(std::string_view name) const override;
  std::optional<std::string_view> own_name(uint32_t glyph) const override;
  std::optional<uint32_t> glyph_by_character(char32_t character) const override;
  std::optional<std::string_view> built_in_name(uint8_t code) const override {
    return cff_ ? cff_->built_in_name(code) : std::nullopt;
  }
  const pdf_font::font::cff::Table* cff() const override { return cff_ ? cff_->cff() : nullptr; }
  const sfnt::Face* face() const override { return &face_; }

 private:
  struct PostNames {
    std::vector<std::string> names;       // by glyph
    std::vector<uint32_t> sorted_glyphs;  // by name, without those that have none

    // The function returned holds the address of this object. Take it anew from the stored
    // PostNames, since one taken before a move would still read the old object.
    auto name_of() const {
      return [this](uint32_t glyph) -> std::string_view { return names[glyph]; };
    }
  };

  const sfnt::GlyphReader& reader() const;
  const PostNames& post_names() const;
  // In ascending order.
  std::span<const uint32_t> glyphs_called(std::string_view name) const;
  // Of a glyph that the CFF program draws.
  pdf_font::FontMatrix matrix_of(uint32_t glyph) const;

  sfnt::Face face_;
  // Empty if the "CFF " table does not parse. Whether it is set decides the route of most lookups.
  std::optional<CffFontBlob> cff_;
  support::Once<sfnt::GlyphReader> reader_;
  support::Once<PostNames> post_names_;
  support::Once<std::vector<char32_t>> characters_;
};

}  // namespace pdf_interpret::font
