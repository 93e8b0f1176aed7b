#pragma once

#include <optional>
#include <string_view>

#include "draw/pdf-interpret/font/program.h"

namespace pdf_interpret::font {

// Where a simple font's glyphs come from, and how its codes reach them. It borrows from its font.
class Kind {
 public:
  virtual ~Kind() = default;

  virtual std::optional<std::string_view> code_to_ps_name(uint8_t code) const = 0;
  // In thousandths of an em, for a code to which the dictionary gives no width.
  virtual std::optional<float> glyph_width(uint8_t code) const = 0;

  // Null if there is nothing to draw with. `map_code` must not be called then.
  virtual const FontProgram* program() const = 0;
  virtual GlyphIdentifier map_code(uint8_t code) const = 0;
  virtual geometry::Path outline(const GlyphIdentifier& glyph) const {
    return program()->outline(glyph);
  }

  virtual std::optional<OutlineFontMetrics> font_metrics() const { return std::nullopt; }
  virtual std::optional<OutlineFontData> font_data() const { return std::nullopt; }
};

}  // namespace pdf_interpret::font
