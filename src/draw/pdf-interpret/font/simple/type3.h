#pragma once

#include "base/geometry/affine.h"
#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/font/simple/simple_font.h"

namespace pdf_interpret {
class PageRun;
}

namespace pdf_interpret::font {

// The content stream of a Type 3 glyph.
struct GlyphProcedure {
  CacheKey key;
  support::ByteVector content;
  std::optional<pdf_syntax::Dict> resources;
  bool is_shape = false;  // it starts with d1, and takes the paint of the text

  size_t memory_size() const { return sizeof *this + content.size(); }
};

// A font whose glyphs are content streams (ISO 32000-1, 9.6.5). Glyph::render_glyph runs them.
class Type3 final : public SimpleFont {
 public:
  // Null if the widths are unusable.
  static std::shared_ptr<const Font> create(const FontSource& source);

  Type3(const FontSource& source, const WidthTable& widths);

  GlyphPresence presence(const Character& character) const override {
    return find_procedure(character.code) ? GlyphPresence::Drawn : GlyphPresence::Missing;
  }
  GlyphIdentifier identifier(const Character& character) const override {
    return {number_, character.code};
  }
  geometry::Path outline_glyph(const Character&) const override { return {}; }
  double em_size() const override;
  bool is_upside_down() const override;
  const Type3* as_type3() const override { return this; }

  const geometry::Affine& font_matrix() const { return font_matrix_; }
  const std::optional<pdf_syntax::Dict>& resources() const;

  // Null if the code has none or it does not decode. It is kept in the run's cache.
  std::shared_ptr<const GlyphProcedure> procedure(uint8_t code, const PageRun& run) const;

 private:
  struct StoredProcedure {
    pdf_syntax::Stream stream;
    CacheKey key;
  };

  std::optional<float> glyph_width(uint8_t code) const override;
  std::optional<std::string> text_of(uint8_t code) const override;
  std::unique_ptr<const StoredProcedure> find_procedure(uint8_t code) const;

  uint64_t number_ = next_program_number();
  geometry::Affine font_matrix_;
  support::Once<double> em_size_;
  support::Once<std::optional<pdf_syntax::Dict>> resources_;
  support::Once<pdf_syntax::Dict> char_procs_;
  CodeTable<std::unique_ptr<const StoredProcedure>> procedures_;
};

}  // namespace pdf_interpret::font
