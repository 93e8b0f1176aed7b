#pragma once

#include <memory>

#include "draw/pdf-interpret/font/description.h"
#include "draw/pdf-interpret/font/font_data.h"
#include "draw/pdf-interpret/font/resolver.h"
#include "draw/pdf-interpret/font/simple/encoding.h"
#include "draw/pdf-interpret/font/simple/kind.h"
#include "draw/pdf-interpret/font/simple/widths.h"

namespace pdf_interpret::font {

// A standard font, drawn with a substitute. Each glyph is stretched to the width that the document
// gives it, or to its standard width if the document means the standard font itself. What the
// substitute lacks, such as Chinese letters, comes from the font that draws those of Type 0 fonts.
class StandardKind final : public Kind {
 public:
  StandardKind(StandardMatch match, std::shared_ptr<const FontData> substitute,
               const FontResolver& resolver, const FontEncoding& encoding, const WidthTable& widths)
      : match_(match),
        substitute_(std::move(substitute)),
        resolver_(resolver),
        encoding_(encoding),
        widths_(widths) {}

  std::optional<std::string_view> code_to_ps_name(uint8_t code) const override;
  std::optional<float> glyph_width(uint8_t code) const override;
  const FontProgram* program() const override { return substitute_->program(); }
  GlyphIdentifier map_code(uint8_t code) const override;
  // The glyph of that name, as wide as the document wants that code to be.
  GlyphIdentifier map_name(std::string_view name, uint8_t code) const;
  geometry::Path outline(const GlyphIdentifier& glyph) const override;
  std::optional<OutlineFontMetrics> font_metrics() const override {
    return canonical_metrics(match_.font);
  }

 private:
  StandardMatch match_;
  std::shared_ptr<const FontData> substitute_;
  const FontResolver& resolver_;
  support::Once<std::shared_ptr<const FontProgram>> cjk_program_;
  const FontEncoding& encoding_;
  const WidthTable& widths_;
};

}  // namespace pdf_interpret::font
