#include "draw/pdf-interpret/font/format/open_type.h"

#include "base/support/utf.h"
#include "draw/pdf-interpret/font/format/glyph_space.h"

namespace pdf_interpret::font {

OpenTypeFontBlob::OpenTypeFontBlob(sfnt::Face face)
    : FontProgram(Format::OpenType), face_(std::move(face)) {
  if (auto table = pdf_font::font::cff::Table::parse(face_.table("CFF "))) {
    cff_.emplace(*std::move(table));
  }
}

const sfnt::GlyphReader& OpenTypeFontBlob::reader() const {
  return reader_.get_or_init([&] { return sfnt::GlyphReader(face_); });
}

geometry::Path OpenTypeFontBlob::outline_glyph(uint32_t glyph) const {
  // Our own reader needs no other table and no lock, and opens a large font at no cost.
  return cff_ ? cff_->outline_glyph(glyph) : reader().outline(glyph);
}

std::optional<float> OpenTypeFontBlob::advance(uint32_t glyph) const {
  const auto width = face_.glyph_advance(glyph);
  if (!width || face_.units_per_em() == 0) return std::nullopt;
  return *width * kEm / face_.units_per_em();
}

std::optional<std::string> OpenTypeFontBlob::glyph_text(uint32_t glyph) const {
  const auto& characters = characters_.get_or_init(
      [&] { return sfnt::build_truetype_cmap_inverse(face_.cmap_subtables()); });
  if (glyph >= characters.size() || characters[glyph] == 0) return std::nullopt;
  return support::to_utf8(characters[glyph]);
}

std::optional<uint32_t> OpenTypeFontBlob::glyph_by_name(std::string_view name) const {
  if (cff_) return cff_->glyph_by_name(name);
  const GlyphsByName& glyphs = post_names_.get_or_init([&] {
    GlyphsByName named;
    std::vector<std::string> names = reader().glyph_names();
    for (uint32_t glyph = 0; glyph < names.size(); ++glyph) {
      if (!names[glyph].empty()) named[std::move(names[glyph])] = glyph;
    }
    return named;
  });
  const auto found = glyphs.find(name);
  return found != glyphs.end() ? std::optional(found->second) : std::nullopt;
}

std::optional<uint32_t> OpenTypeFontBlob::glyph_by_character(char32_t character) const {
  return face_.glyph_index(character);
}

}  // namespace pdf_interpret::font
