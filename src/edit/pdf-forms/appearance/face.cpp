/*
 * Maps a font name to the standard face that stands in for it, first by a table of resource names
 * and then by words within the name.
 */
#include "edit/pdf-forms/appearance/face.h"

#include <utility>

#include "base/support/ascii.h"

namespace tavorine_forms {
namespace {

using font_data::StandardFont;
using enum StandardFont;
using support::contains;

constexpr std::pair<std::string_view, StandardFont> kResourceNames[] = {
    {"Helv", Helvetica},        {"HeBo", HelveticaBold},
    {"HeOb", HelveticaOblique}, {"HeBO", HelveticaBoldOblique},
    {"TiRo", TimesRoman},       {"TiBo", TimesBold},
    {"TiIt", TimesItalic},      {"TiBI", TimesBoldItalic},
    {"Cour", Courier},          {"CoBo", Courier},
    {"CoOb", Courier},          {"CoBO", Courier}};

}  // namespace

StandardFont face_for_font(std::string_view name) {
  while (name.starts_with('/')) name.remove_prefix(1);
  // Compared before the name is put in lower case, since "HeBo" and "HeBO" differ only by case.
  for (const auto& [resource_name, font] : kResourceNames) {
    if (name == resource_name) return font;
  }
  const std::string lower = support::to_ascii_lower(name);
  if (lower.starts_with("courier") || contains(lower, "mono")) return Courier;
  // "Times-BoldItalic" gives the bold italic style of Times, and a name without any known word
  // plain Helvetica.
  return with_style(lower.starts_with("times") ? TimesRoman : Helvetica, contains(lower, "bold"),
                    contains(lower, "italic") || contains(lower, "oblique"));
}

}  // namespace tavorine_forms
