#pragma once

#include "draw/pdf-interpret/font/simple/outline_font.h"

namespace pdf_interpret::font {

// A font of subtype Type1 or MMType1: an embedded CFF or Type 1 program, or a standard font.
class Type1Font final : public SimpleOutlineFont {
 public:
  // Both give null if the font is unusable.
  static std::shared_ptr<const Font> create(const FontSource& source, Cache& cache);
  // For text without a font dictionary.
  static std::shared_ptr<const Font> create_standard(const FontSource& source,
                                                     font_data::StandardFont font);

  // `claims_program` tells whether the descriptor names a file, be it readable or not.
  Type1Font(const FontSource& source, const WidthTable& widths, const FontDescription& description,
            const std::shared_ptr<const FontData>& file, bool claims_program,
            std::optional<StandardMatch> standard);

 private:
  std::unique_ptr<const Kind> choose_kind() const override;
  std::optional<float> glyph_width(uint8_t code) const override;
  std::optional<std::string> text_of(uint8_t code) const override;

  bool claims_program_;
  std::optional<StandardMatch> standard_;
};

}  // namespace pdf_interpret::font
