/*
 * Describes the fourteen standard fonts from constant tables: names, heights, glyph widths,
 * encodings and substitute programs. A caller turns a font name into a StandardFont by exact name
 * or by alias, and the enum value then serves as the index into the descriptions, widths and
 * programs. Their order must therefore follow the enum.
 */
#include "fonts/font-data/standard_font.h"

#include "fonts/font-data/glyph_names.h"
#include "fonts/font-data/tables.h"
#include "generated/substitute_fonts.h"

namespace font_data {
namespace {

// Names are stored in place, so the constant table holds no pointers. The arrays just fit the
// longest names: "Helvetica-BoldOblique" has 21 characters and the terminating zero.
struct Description {
  char postscript_name[22];
  char display_name[23];
  // Zero where the font has none.
  int16_t cap_height, ascent, descent, x_height;
};

// Row i belongs to the StandardFont with value i, and standard_font_named casts the row number
// back, so a row may not move without the enum.
constexpr Description kDescriptions[kStandardFontCount] = {
    {"Helvetica", "Helvetica", 718, 718, -207, 523},
    {"Helvetica-Bold", "Helvetica Bold", 718, 718, -207, 532},
    {"Helvetica-Oblique", "Helvetica Oblique", 718, 718, -207, 523},
    {"Helvetica-BoldOblique", "Helvetica Bold Oblique", 718, 718, -207, 532},
    {"Courier", "Courier", 562, 629, -157, 426},
    {"Courier-Bold", "Courier Bold", 562, 629, -157, 439},
    {"Courier-Oblique", "Courier Oblique", 562, 629, -157, 426},
    {"Courier-BoldOblique", "Courier Bold Oblique", 562, 629, -157, 439},
    {"Times-Roman", "Times Roman", 662, 683, -217, 450},
    {"Times-Bold", "Times Bold", 676, 683, -217, 461},
    {"Times-Italic", "Times Italic", 653, 683, -217, 441},
    {"Times-BoldItalic", "Times Bold Italic", 669, 683, -217, 462},
    {"ZapfDingbats", "ZapfDingbats", 0, 820, -143, 0},
    {"Symbol", "Symbol", 0, 1010, -293, 0},
};

struct Aliases {
  StandardFont font;
  char names[4][31];
};

using enum StandardFont;
constexpr Aliases kAliases[] = {
    {Helvetica, {"Arial", "ArialMT"}},
    {HelveticaBold, {"Arial,Bold", "Arial-Bold", "Arial-BoldMT"}},
    {HelveticaOblique, {"Arial,Italic", "Arial-Italic", "Arial-ItalicMT"}},
    {HelveticaBoldOblique, {"Arial,BoldItalic", "Arial-BoldItalic", "Arial-BoldItalicMT"}},
    {Courier, {"CourierNew", "CourierNewPSMT"}},
    {CourierBold, {"CourierNew-Bold", "CourierNewPS-Bold", "CourierNewPS-BoldMT"}},
    {CourierOblique, {"CourierNew-Italic", "CourierNewPS-Italic", "CourierNewPS-ItalicMT"}},
    {CourierBoldOblique,
     {"CourierNew-BoldItalic", "CourierNewPS-BoldItalic", "CourierNewPS-BoldItalicMT"}},
    {TimesRoman, {"TimesNewRoman", "TimesNewRomanPS", "TimesNewRomanPSMT"}},
    {TimesBold,
     {"TimesNewRoman-Bold", "TimesNewRoman,Bold", "TimesNewRomanPS-Bold",
      "TimesNewRomanPS-BoldMT"}},
    {TimesItalic,
     {"TimesNewRoman-Italic", "TimesNewRoman,Italic", "TimesNewRomanPS-Italic",
      "TimesNewRomanPS-ItalicMT"}},
    {TimesBoldItalic,
     {"TimesNewRoman-BoldItalic", "TimesNewRoman,BoldItalic", "TimesNewRomanPS-BoldItalic",
      "TimesNewRomanPS-BoldItalicMT"}},
    {Symbol, {"SymbolMT", "Symbol,Bold", "Symbol,Italic", "Symbol,BoldItalic"}},
};

constexpr float kNotdefWidth = 250;

constexpr size_t index_of(StandardFont font) { return static_cast<size_t>(font); }

// ZapfDingbats and Symbol have no cap height or x height, which the table writes as zero.
std::optional<double> unless_zero(int16_t height) {
  return height != 0 ? std::optional<double>(height) : std::nullopt;
}

}  // namespace

std::string_view postscript_name(StandardFont font) {
  return kDescriptions[index_of(font)].postscript_name;
}

std::string_view display_name(StandardFont font) {
  return kDescriptions[index_of(font)].display_name;
}

std::optional<StandardFont> standard_font_named(std::string_view name) {
  for (size_t i = 0; i < kStandardFontCount; ++i) {
    if (name == kDescriptions[i].postscript_name) return static_cast<StandardFont>(i);
  }
  return std::nullopt;
}

std::optional<StandardFont> standard_font_aliased(std::string_view name) {
  // The unused places in kAliases hold empty strings, so an empty name would match the free places
  // after "ArialMT" and come back as Helvetica.
  if (name.empty()) return std::nullopt;
  for (const Aliases& aliases : kAliases) {
    for (const char* alias : aliases.names) {
      if (name == alias) return aliases.font;
    }
  }
  return std::nullopt;
}

VerticalMetrics canonical_metrics(StandardFont font) {
  const Description& description = kDescriptions[index_of(font)];
  return {.cap_height = unless_zero(description.cap_height),
          .ascent = static_cast<double>(description.ascent),
          .descent = static_cast<double>(description.descent),
          .x_height = unless_zero(description.x_height)};
}

std::optional<float> get_width(StandardFont font, std::string_view glyph_name) {
  if (glyph_name == ".notdef") return kNotdefWidth;
  // The widths of all fonts lie in one array, and kWidthsStart has one entry past the last font,
  // so the part for Symbol, at index 13, ends at entry 14. Within its part each font is sorted by
  // glyph name, as value_of needs.
  const std::span widths(tables::kWidths + tables::kWidthsStart[index_of(font)],
                         tables::kWidths + tables::kWidthsStart[index_of(font) + 1]);
  return value_of(widths, normalized_glyph_name(glyph_name));
}

std::optional<std::string_view> built_in_glyph_name(StandardFont font, uint8_t code) {
  if (is_latin(font)) return name_of(tables::STANDARD, code);
  return name_of(font == Symbol ? tables::SYMBOL : tables::ZAPF_DING_BATS, code);
}

support::Bytes substitute_program(StandardFont font) {
  // The data opens with big-endian 32-bit offsets that count from its own first byte. Each font
  // ends where the next begins: Symbol, at index 13, reads its start at byte 52 and its end at
  // byte 56. The result is a view into that data, not a copy.
  const support::Bytes all = generated::substitute_fonts();
  const auto start = support::load_big_endian<uint32_t>(&all[4 * index_of(font)]);
  const auto end = support::load_big_endian<uint32_t>(&all[4 * index_of(font) + 4]);
  return all.subspan(start, end - start);
}

}  // namespace font_data
