/*
 * Picks a font for a query: a standard font gets its built-in substitute, and any other gets a
 * system CJK font where that applies, or else the substitute closest by its flags. Each substitute
 * is made on first request and then shared.
 */
#include "draw/pdf-interpret/font/resolver.h"

#include <array>

#include "base/support/once.h"
#include "draw/pdf-interpret/font/font_data.h"
#include "draw/pdf-interpret/font/system_cjk_font.h"

namespace pdf_interpret::font {
namespace {

using font_data::StandardFont;

std::shared_ptr<const FontData> substitute(StandardFont font) {
  using Slot = support::Once<std::shared_ptr<const FontData>>;
  // Never destroyed, nor is the system's font: other threads may be drawing when the process exits.
  static const auto& files = *new std::array<Slot, font_data::kStandardFontCount>;
  return files[static_cast<size_t>(font)].get_or_init(
      [&] { return std::make_shared<FontData>(font_data::substitute_program(font)); });
}

}  // namespace

StandardFont FallbackFontQuery::closest_standard_font() const {
  const StandardFont proportional = is_serif ? StandardFont::TimesRoman : StandardFont::Helvetica;
  // Fixed pitch outranks serif: with both set, the base is Courier, not Times.
  return with_style(is_fixed_pitch ? StandardFont::Courier : proportional, is_bold, is_italic);
}

std::shared_ptr<const FontData> default_font_resolver(const FontQuery& query) {
  if (const auto* standard = std::get_if<StandardFont>(&query)) return substitute(*standard);
  const auto& fallback = std::get<FallbackFontQuery>(query);
  // Only a collection with a UCS-2 CMap leads to the system font. If there is none, the query
  // falls through to a Latin substitute.
  if (fallback.character_collection && fallback.character_collection->family.ucs2_cmap()) {
    static const auto& SYSTEM_CJK_FONT = *new SystemCjkFont;
    if (auto font = SYSTEM_CJK_FONT.get()) return font;
  }
  return substitute(fallback.closest_standard_font());
}

}  // namespace pdf_interpret::font
