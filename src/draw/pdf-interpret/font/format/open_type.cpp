/*
 * Answers for an sfnt font from two sources: a CFF program, if the font has one that parses, and
 * otherwise the glyph reader over the face. Advances, text and character lookups come from the
 * face in either case. The reader, the name index and the inverse character map are built when
 * first asked for, and then kept.
 */
#include "draw/pdf-interpret/font/format/open_type.h"

#include <algorithm>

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
  // With a CFF program this method does not touch the reader, so the reader is not built for it.
  if (!cff_) return reader().outline(glyph);
  // Our own reader needs no other table and no lock, and opens a large font at no cost.
  const pdf_font::font::cff::Table& table = *cff_->cff();
  if (glyph >= table.number_of_glyphs()) return {};
  OutlinePath path;
  // Unlike in a bare program, a fault leaves what was drawn before it: often only the end is wrong.
  std::ignore = table.outline(glyph, path);
  return std::move(path).in_glyph_space(matrix_of(glyph));
}

pdf_font::FontMatrix OpenTypeFontBlob::matrix_of(uint32_t glyph) const {
  const pdf_font::FontMatrix own = cff_->cff()->glyph_matrix(glyph);
  // The test is by value, so a program that states the default itself is treated the same. With
  // 2048 units to an em the scale is 1/2048, and x = 1024 ends at 500 in glyph space. Zero units
  // would divide by zero.
  if (own != pdf_font::kDefaultFontMatrix || face_.units_per_em() == 0) return own;
  // A program that states no scale has that of the font around it.
  const float scale = 1.0f / face_.units_per_em();
  return {scale, 0, 0, scale, 0, 0};
}

std::optional<float> OpenTypeFontBlob::advance(uint32_t glyph) const {
  const auto width = face_.glyph_advance(glyph);
  if (!width || face_.units_per_em() == 0) return std::nullopt;
  // For example, 1024 units of 2048 to an em give 500.
  return *width * kEm / face_.units_per_em();
}

std::optional<std::string> OpenTypeFontBlob::glyph_text(uint32_t glyph) const {
  const auto& characters = characters_.get_or_init(
      [&] { return sfnt::build_truetype_cmap_inverse(face_.cmap_subtables()); });
  // Zero marks a glyph that no character leads to, so U+0000 is never given as text.
  if (glyph >= characters.size() || characters[glyph] == 0) return std::nullopt;
  return support::to_utf8(characters[glyph]);
}

const OpenTypeFontBlob::PostNames& OpenTypeFontBlob::post_names() const {
  return post_names_.get_or_init([&] {
    PostNames post{.names = reader().glyph_names()};
    for (uint32_t glyph = 0; glyph < post.names.size(); ++glyph) {
      if (!post.names[glyph].empty()) post.sorted_glyphs.push_back(glyph);
    }
    // The glyphs were added in ascending order, and a stable sort keeps that order among equal
    // names.
    std::ranges::stable_sort(post.sorted_glyphs, {}, post.name_of());
    return post;
  });
}

std::span<const uint32_t> OpenTypeFontBlob::glyphs_called(std::string_view name) const {
  const PostNames& post = post_names();
  return std::ranges::equal_range(post.sorted_glyphs, name, {}, post.name_of());
}

std::optional<uint32_t> OpenTypeFontBlob::glyph_by_name(std::string_view name) const {
  if (cff_) return cff_->glyph_by_name(name);
  const auto glyphs = glyphs_called(name);
  // Of several glyphs with one name the highest number is taken: if 2 and 5 are both called "A",
  // this gives 5.
  return glyphs.empty() ? std::nullopt : std::optional(glyphs.back());
}

std::optional<std::string_view> OpenTypeFontBlob::own_name(uint32_t glyph) const {
  if (cff_ || !face_.lists_glyph_names() || glyph >= post_names().names.size()) return std::nullopt;
  const std::string_view name = post_names().names[glyph];
  // A name counts only if no other glyph shares it. An empty name finds no glyphs, since those
  // without a name are not in the index, and so gives nothing too.
  return glyphs_called(name).size() == 1 ? std::optional(name) : std::nullopt;
}

std::optional<uint32_t> OpenTypeFontBlob::glyph_by_character(char32_t character) const {
  return face_.glyph_index(character);
}

}  // namespace pdf_interpret::font
