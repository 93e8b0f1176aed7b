/*
 * Answers for outlines, advances, names and characters of glyphs in CFF, Type 1 and OpenType
 * fonts. Outlines and advances of the first two go through the font's matrix and come out at 1000
 * units to the em. An OpenType font with a readable CFF table hands outlines and name lookups to a
 * CffFontBlob, but takes advances and characters from the face itself. Maps that need a pass over
 * the glyphs are built on first use and then kept.
 */
#include "draw/pdf-interpret/font/blob.h"

#include <cmath>

#include "base/support/utf.h"
#include "fonts/font-data/glyph_names.h"

namespace pdf_interpret::font {
namespace {

constexpr double kEm = 1000;

// Collects a charstring's outline, dropping what it draws before its first move.
class OutlinePath final : public pdf_font::OutlineBuilder {
 public:
  void move_to(float x, float y) override { path_.move_to({x, y}); }
  void line_to(float x, float y) override {
    if (!path_.empty()) path_.line_to({x, y});
  }
  void quad_to(float x1, float y1, float x, float y) override {
    if (!path_.empty()) path_.quad_to({x1, y1}, {x, y});
  }
  void curve_to(float x1, float y1, float x2, float y2, float x, float y) override {
    if (!path_.empty()) path_.curve_to({x1, y1}, {x2, y2}, {x, y});
  }
  void close() override {
    if (!path_.empty()) path_.close();
  }

  // The right-hand matrix applies first: the font's own, then the scale to 1000 units. With a
  // matrix of 0.001 the two cancel, and with one of 1/2048 a coordinate of 2048 becomes 1000. The
  // path is moved out, so the builder is spent afterwards.
  geometry::Path in_glyph_space(const pdf_font::FontMatrix& m) && {
    path_.transform(geometry::Affine::scale(kEm) *
                    geometry::Affine{m[0], m[1], m[2], m[3], m[4], m[5]});
    return std::move(path_);
  }

 private:
  geometry::Path path_;
};

// Only the horizontal scale of the matrix counts for a width: with m[0] at 0.0005, a width of 600
// becomes 300. Where that scale is practically zero the width is returned as it stands, as scaling
// would reduce it to nothing.
std::optional<float> in_glyph_space(std::optional<float> width, const pdf_font::FontMatrix& m) {
  if (!width) return std::nullopt;
  const float scale = m[0] * float{kEm};
  return std::abs(scale) > std::numeric_limits<float>::epsilon() ? *width * scale : *width;
}

}  // namespace

geometry::Path CffFontBlob::outline_glyph(uint32_t glyph) const {
  OutlinePath path;
  // A charstring that fails gives an empty path, even if part of it had been drawn.
  if (glyph >= table_.number_of_glyphs() || !table_.outline(glyph, path)) return {};
  return std::move(path).in_glyph_space(table_.glyph_matrix(glyph));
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
    for (uint16_t glyph = 0; glyph < table_.number_of_glyphs(); ++glyph) {
      const std::string_view name = table_.glyph_name(glyph).value_or("");
      auto c = font_data::named_character(name);
      if (!c) c = font_data::dingbat_character(name);
      // emplace keeps the first entry, so where several glyphs stand for one character the lowest
      // glyph number wins.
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

// A glyph number past the end falls back to .notdef, so outline, advance and text are then looked
// up under that name, where CffFontBlob returns nothing.
std::string_view Type1FontBlob::name_of(uint32_t glyph) const {
  const auto names = table_.glyph_names();
  return glyph < names.size() ? names[glyph] : ".notdef";
}

geometry::Path Type1FontBlob::outline_glyph(uint32_t glyph) const {
  OutlinePath path;
  table_.outline(name_of(glyph), path);
  return std::move(path).in_glyph_space(table_.font_matrix());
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

OpenTypeFontBlob::OpenTypeFontBlob(sfnt::Face face)
    : FontProgram(Format::OpenType), face_(std::move(face)) {
  // cff_ stays empty if the table is missing or does not parse, and outlines and names then come
  // from the reader.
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
  // The check for zero guards the division below, which turns an advance of 1024 at 2048 units per
  // em into 500.
  if (!width || face_.units_per_em() == 0) return std::nullopt;
  return *width * kEm / face_.units_per_em();
}

std::optional<std::string> OpenTypeFontBlob::glyph_text(uint32_t glyph) const {
  const auto& characters = characters_.get_or_init(
      [&] { return sfnt::build_truetype_cmap_inverse(face_.cmap_subtables()); });
  // Zero in the inverse map marks a glyph that no character leads to.
  if (glyph >= characters.size() || characters[glyph] == 0) return std::nullopt;
  return support::to_utf8(characters[glyph]);
}

std::optional<uint32_t> OpenTypeFontBlob::glyph_by_name(std::string_view name) const {
  if (cff_) return cff_->glyph_by_name(name);
  const GlyphsByName& glyphs = post_names_.get_or_init([&] {
    GlyphsByName named;
    std::vector<std::string> names = reader().glyph_names();
    for (uint32_t glyph = 0; glyph < names.size(); ++glyph) {
      // Assignment overwrites, so of several glyphs with one name the last is found. The name is
      // moved out of the list, which is not read again.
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
