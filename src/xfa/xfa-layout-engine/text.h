// Measuring and wrapping UTF-8 text without a font engine. Safe to call from any thread.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "fonts/font-data/standard_font.h"
#include "xfa/xfa-layout-engine/types.h"

namespace xfa_layout_engine::text {

// Measured as Times, Helvetica and Courier.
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
  bool bold = false;
  bool italic = false;
  double width_share = 1;  // of all advances; drawing condenses or widens the glyphs alike
  TextAlign h_align = TextAlign::Left;

  void use_typeface(std::string_view typeface);
  // The one that stands for the typeface, in measuring as in drawing.
  font_data::StandardFont face() const;
  // As one line. The face's table knows ASCII, and takes any other character for an "n".
  double measure_width(std::string_view text) const;
  double line_height() const;
};

// A stretch of a text in one style.
struct TextRun {
  std::string_view text;
  FontMetrics font;  // its alignment is that of the whole paragraph
  types::Rgb color;
  bool underline = false;
  bool line_through = false;
  double margin_left = 0;  // of the paragraph
};

// The runs of one text. They follow each other without a gap.
using TextRuns = std::span<const TextRun>;

// Of the runs' text `part`, which lies within it.
std::vector<TextRun> runs_of(std::string_view part, TextRuns runs);

// How far a line may reach beyond its box. Boxes that were made to fit their text have a rounded
// width, and that of another font.
inline constexpr double kLineSlack = 0.5;

struct TextLine {
  std::string_view text;  // a part of the whole text, without the blanks where the line ends
  double indent = 0;
  double height = 0;
};

double height_of(std::span<const TextLine> lines);

struct TextLayout {
  std::vector<TextLine> lines;
  double width = 0;
  double height = 0;
};

// Lines end at "\n" only.
types::Size measure_text(std::string_view text, const FontMetrics& font);

// Fills lines greedily. A word wider than `max_width` stands alone on its line, unbroken. Lines are
// as high as their largest font asks or, if `line_height` is given, as that and the font's size.
TextLayout wrap_text(TextRuns runs, double max_width, double first_line_indent = 0,
                     std::optional<double> line_height = {});
TextLayout wrap_text(std::string_view text, const FontMetrics& font, double max_width,
                     double first_line_indent = 0, std::optional<double> line_height = {});

}  // namespace xfa_layout_engine::text
