/*
 * Serves a Type 1 program by glyph number, although its table finds outlines and widths by name.
 * Each number therefore goes through name_of first, and outlines and widths are then scaled by the
 * font matrix to 1000 units an em.
 */
#include "draw/pdf-interpret/font/format/type1.h"

#include "draw/pdf-interpret/font/format/glyph_space.h"
#include "fonts/font-data/glyph_names.h"

namespace pdf_interpret::font {

std::string_view Type1FontBlob::name_of(uint32_t glyph) const {
  const auto names = table_.glyph_names();
  // A number past the end falls back to ".notdef" instead of failing.
  return glyph < names.size() ? names[glyph] : ".notdef";
}

geometry::Path Type1FontBlob::outline_glyph(uint32_t glyph) const {
  OutlinePath path;
  // The result is not looked at, so a faulty charstring yields what it drew before the fault;
  // is_broken reports the fault.
  table_.outline(name_of(glyph), path);
  return std::move(path).in_glyph_space(table_.font_matrix());
}

bool Type1FontBlob::is_broken(uint32_t glyph) const {
  // kNoGlyph asks about the program as a whole.
  if (glyph == kNoGlyph) return !table_.is_complete();
  pdf_font::DummyOutline sink;
  return !table_.outline(name_of(glyph), sink);
}

std::optional<float> Type1FontBlob::advance(uint32_t glyph) const {
  return in_glyph_space(table_.glyph_width(name_of(glyph)), table_.font_matrix());
}

std::optional<std::string> Type1FontBlob::glyph_text(uint32_t glyph) const {
  return font_data::glyph_name_to_string(name_of(glyph));
}

std::optional<uint32_t> Type1FontBlob::glyph_by_name(std::string_view name) const {
  return table_.charstring_index(name);
}

std::optional<uint32_t> Type1FontBlob::glyph_by_character(char32_t character) const {
  const auto name = font_data::glyph_list_name(character);
  return name ? glyph_by_any_name(*name) : std::nullopt;
}

std::optional<std::string_view> Type1FontBlob::built_in_name(uint8_t code) const {
  return table_.code_to_string(code);
}

}  // namespace pdf_interpret::font
