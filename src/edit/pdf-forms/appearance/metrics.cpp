/*
 * Picks a standard face by font name and measures encoded text in it, one byte per glyph. Widths
 * are summed as whole thousandths and scaled to a font size only at the end, so that rounding does
 * not add up.
 */
#include "edit/pdf-forms/appearance/metrics.h"

#include <utility>

#include "base/support/ascii.h"
#include "fonts/font-data/win_ansi.h"

namespace tavorine_forms {
namespace {

using font_data::StandardFont;
using enum StandardFont;
using support::contains;

constexpr uint16_t kCourierWidth = 600;

// The names and the rules below give the same faces as face_for_font.
constexpr std::pair<std::string_view, StandardFont> kResourceNames[] = {
    {"Helv", Helvetica},        {"HeBo", HelveticaBold},
    {"HeOb", HelveticaOblique}, {"HeBO", HelveticaBoldOblique},
    {"TiRo", TimesRoman},       {"TiBo", TimesBold},
    {"TiIt", TimesItalic},      {"TiBI", TimesBoldItalic},
    {"Cour", Courier},          {"CoBo", Courier},
    {"CoOb", Courier},          {"CoBO", Courier}};

}  // namespace

StandardFace StandardFace::from_font_name(std::string_view name) {
  while (name.starts_with('/')) name.remove_prefix(1);
  for (const auto& [resource_name, font] : kResourceNames) {
    // The case counts here: "HeBo" is bold, "HeBO" bold oblique.
    if (name == resource_name) return font;
  }
  const std::string lower = support::to_ascii_lower(name);
  if (lower.starts_with("courier") || contains(lower, "mono")) return Courier;
  return with_style(lower.starts_with("times") ? TimesRoman : Helvetica, contains(lower, "bold"),
                    contains(lower, "italic") || contains(lower, "oblique"));
}

uint16_t StandardFace::glyph_width(uint8_t code) const {
  // Courier has one width for all codes, so it needs no table.
  return font_ == Courier ? kCourierWidth : font_data::win_ansi_width(font_, code);
}

uint64_t StandardFace::total_width(std::string_view codes) const {
  uint64_t total = 0;
  // Unsigned, so that codes above 127 do not turn negative where char is signed.
  for (const uint8_t code : codes) total += glyph_width(code);
  return total;
}

}  // namespace tavorine_forms
