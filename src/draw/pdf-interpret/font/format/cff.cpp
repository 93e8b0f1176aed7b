/*
 * Answers questions about the glyphs of a CFF table: outline, advance, text, and the glyph for a
 * name or character. Outlines and advances go through the glyph's own matrix into glyph space.
 * Text and characters are derived from glyph names, since nothing else here links a glyph to a
 * character.
 */
#include "draw/pdf-interpret/font/format/cff.h"

#include "draw/pdf-interpret/font/format/glyph_space.h"
#include "fonts/font-data/glyph_names.h"

namespace pdf_interpret::font {

geometry::Path CffFontBlob::outline_glyph(uint32_t glyph) const {
  OutlinePath path;
  // The range is checked first, so the table is not asked for a glyph that it lacks. A failed
  // outline gives an empty path, not a partial one.
  if (glyph >= table_.number_of_glyphs() || !table_.outline(glyph, path)) return {};
  return std::move(path).in_glyph_space(table_.glyph_matrix(glyph));
}

bool CffFontBlob::is_broken(uint32_t glyph) const {
  return glyph < table_.number_of_glyphs() && table_.is_damaged(glyph);
}

std::optional<float> CffFontBlob::advance(uint32_t glyph) const {
  if (glyph >= table_.number_of_glyphs()) return std::nullopt;
  return in_glyph_space(table_.glyph_width(glyph), table_.glyph_matrix(glyph));
}

std::optional<std::string> CffFontBlob::glyph_text(uint32_t glyph) const {
  if (glyph >= table_.number_of_glyphs()) return std::nullopt;
  const auto name = table_.glyph_name(glyph);
  return name ? font_data::glyph_name_to_string(*name) : std::nullopt;
}

std::optional<uint32_t> CffFontBlob::glyph_by_name(std::string_view name) const {
  return table_.glyph_index_by_name(name);
}

std::optional<uint32_t> CffFontBlob::glyph_by_character(char32_t character) const {
  // A character has many names, so the font's own have to be tried.
  const auto& glyphs = glyphs_by_character_.get_or_init([&] {
    std::unordered_map<char32_t, uint16_t> found;
    // The map is built on the first lookup. If two glyphs name the same character, emplace keeps
    // the lower index. Dingbat names are tried only when the general list has no match.
    for (uint16_t glyph = 0; glyph < table_.number_of_glyphs(); ++glyph) {
      const std::string_view name = table_.glyph_name(glyph).value_or("");
      auto c = font_data::named_character(name);
      if (!c) c = font_data::dingbat_character(name);
      if (c) found.emplace(*c, glyph);
    }
    return found;
  });
  const auto found = glyphs.find(character);
  return found != glyphs.end() ? std::optional(found->second) : std::nullopt;
}

std::optional<std::string_view> CffFontBlob::built_in_name(uint8_t code) const {
  const auto glyph = table_.glyph_index(code);
  return glyph ? table_.glyph_name(*glyph) : std::nullopt;
}

}  // namespace pdf_interpret::font
