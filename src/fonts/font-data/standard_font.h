// The fourteen fonts that a document may use without embedding them (ISO 32000-1, 9.6.2.2).
// Everything here is constant data.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "base/support/bytes.h"

namespace font_data {

// Each Latin family is listed as regular, bold, italic, bold italic.
enum class StandardFont : uint8_t {
  Helvetica,
  HelveticaBold,
  HelveticaOblique,
  HelveticaBoldOblique,
  Courier,
  CourierBold,
  CourierOblique,
  CourierBoldOblique,
  TimesRoman,
  TimesBold,
  TimesItalic,
  TimesBoldItalic,
  ZapfDingbats,
  Symbol,
};
inline constexpr size_t kStandardFontCount = 14;

// `family` is Helvetica, Courier or TimesRoman.
constexpr StandardFont with_style(StandardFont family, bool bold, bool italic) {
  return static_cast<StandardFont>(static_cast<int>(family) + (bold ? 1 : 0) + (italic ? 2 : 0));
}

constexpr bool is_latin(StandardFont font) { return font < StandardFont::ZapfDingbats; }

std::string_view postscript_name(StandardFont font);  // "Times-BoldItalic"
std::string_view display_name(StandardFont font);     // "Times Bold Italic"

// The font with exactly this PostScript name.
std::optional<StandardFont> standard_font_named(std::string_view name);
// The font that another face with the same metrics stands for, as "Arial-BoldMT" does.
std::optional<StandardFont> standard_font_aliased(std::string_view name);

// In thousandths of an em. The descent is negative.
struct VerticalMetrics {
  std::optional<double> cap_height;
  double ascent = 0;
  double descent = 0;
  std::optional<double> x_height;

  friend bool operator==(const VerticalMetrics&, const VerticalMetrics&) = default;
};

VerticalMetrics canonical_metrics(StandardFont font);

// The published advance of a glyph, in thousandths of an em. ".notdef" has 250.
std::optional<float> get_width(StandardFont font, std::string_view glyph_name);

// The name that the font's own encoding gives a code.
std::optional<std::string_view> built_in_glyph_name(StandardFont font, uint8_t code);

// A look-alike with the published glyph names and advances: a bare, name-keyed CFF program.
support::Bytes substitute_program(StandardFont font);

}  // namespace font_data
