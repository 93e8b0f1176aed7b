#pragma once

#include "draw/pdf-interpret/font/simple/outline_font.h"

namespace pdf_interpret::font {

// A font of subtype TrueType or OpenType. With neither a program nor a substitute it draws nothing,
// but still has its widths and its text.
class TrueTypeFont final : public SimpleOutlineFont {
 public:
  // Null if the font would not even have text.
  static std::shared_ptr<const Font> create(const FontSource& source, Cache& cache);

  // A font whose widths are unusable is not drawn.
  TrueTypeFont(const FontSource& source, const std::optional<WidthTable>& widths,
               FontDescription description, std::shared_ptr<const FontData> file);

 private:
  std::unique_ptr<const Kind> choose_kind() const override;
  bool is_found_by_listed_names() const override { return !encoding().is_built_in(); }
  std::optional<float> glyph_width(uint8_t code) const override;
  std::optional<std::string> text_of(uint8_t code) const override;

  bool has_usable_widths_;
};

}  // namespace pdf_interpret::font
