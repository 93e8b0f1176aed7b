// Measuring and wrapping UTF-8 text without a font engine. Safe to call from any thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "xfa/xfa-layout-engine/types.h"

namespace xfa_layout_engine::text {

// Measured as Times-Roman, Helvetica and Courier.
enum class FontFamily : uint8_t { Serif, SansSerif, Monospace };

FontFamily from_typeface(std::string_view typeface);
// How wide the typeface's letters are, as a share of those of its family.
double width_share(std::string_view typeface);

using types::TextAlign;

struct FontMetrics {
  // Advances by code point, in thousandths of an em. Used only together with `units_per_em`.
  std::optional<std::vector<uint16_t>> widths;
  double font_size = 10;
  double line_height_factor = 1.2;  // used unless the three vertical metrics are present
  std::optional<uint16_t> units_per_em;
  std::optional<int16_t> ascender;
  std::optional<int16_t> descender;
  FontFamily family = FontFamily::SansSerif;
  double width_share = 1;  // of all advances; drawing condenses or widens the glyphs alike
  TextAlign h_align = TextAlign::Left;

  void use_typeface(std::string_view typeface);
  // As one line. The family's table knows ASCII, and takes any other character for an "n".
  double measure_width(std::string_view text) const;
  double line_height() const;
};

// How far a line may reach beyond its box. Boxes that were made to fit their text have a rounded
// width, and that of another font.
inline constexpr double kLineSlack = 0.5;

struct TextLayout {
  std::vector<std::string_view> lines;  // parts of the text, without the blanks where a line ends
  std::vector<uint8_t> line_flags;      // for each line, whether it starts a paragraph
  double width = 0;
  double height = 0;
};

// Lines end at "\n" only.
types::Size measure_text(std::string_view text, const FontMetrics& font);

// Fills lines greedily. A word wider than `max_width` stands alone on its line, unbroken.
TextLayout wrap_text(std::string_view text, const FontMetrics& font, double max_width,
                     double first_line_indent = 0, std::optional<double> line_height = {});

}  // namespace xfa_layout_engine::text
