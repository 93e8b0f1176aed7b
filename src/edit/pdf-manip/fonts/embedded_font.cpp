/*
 * Collects the characters that a text needs from a caller's font, then cuts the font down to them
 * and writes it as a Type 0 font. Callers ask `has` before `use`, then call make_subset and last
 * add_to, which moves the subset out. The order of characters_ ties it together: it sets the CIDs,
 * the glyph list of the subset and the widths written.
 */
#include "edit/pdf-manip/fonts/embedded_font.h"

#include <algorithm>
#include <cmath>

#include "base/support/binary_reader.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "edit/pdf-manip/fonts/type0_font.h"

namespace pdf_manip {
namespace {

constexpr size_t kMaxCid = 0xFFFF;

// In thousandths of an em. Whole, because some viewers drop the fraction of a width.
int64_t scaled(const sfnt::Face& face, int units) {
  // With 2048 units to the em, 1229 units are 600.1 thousandths and become 600.
  return std::lround(units * 1000.0 / face.units_per_em());
}

// The head table keeps xMin, yMin, xMax and yMax there as 16-bit numbers. If they cannot be read,
// the box is all zeros.
Array font_box(const sfnt::Face& face) {
  constexpr size_t kOffsetInHead = 36;
  support::BinaryReader reader(
      support::slice(face.table("head"), kOffsetInHead, 8).value_or(Bytes()));
  Array box;
  for (int i = 0; i < 4; ++i) box.emplace_back(scaled(face, reader.read<int16_t>().value_or(0)));
  return box;
}

}  // namespace

// Comparing addresses spares the byte comparison for the same face; equal bytes make separately
// loaded copies count as one font.
bool EmbeddedFont::is_made_of(const unicode_font::UnicodeFont& font) const {
  return &font.face() == &font_.face() ||
         std::ranges::equal(font.face().data(), font_.face().data());
}

bool EmbeddedFont::has(char32_t character) const {
  if (codes_.contains(character)) return true;
  const auto glyph = font_.face().glyph_index(character);
  // `use` dereferences both the glyph and its advance, so a character lacking either must be
  // refused here.
  if (!glyph || !font_.face().glyph_advance(*glyph)) return false;
  if (!outlines_.outline(*glyph).empty()) return true;
  // Spaces, joiners and the like are blank by nature.
  return !support::is_control(character) &&
         (support::is_whitespace(character) || (character >= 0x200B && character <= 0x200F));
}

const text_run::Code& EmbeddedFont::use(char32_t character) {
  const auto [code, is_new] = codes_.try_emplace(character);
  // A repeated character keeps its first code.
  if (is_new) {
    const sfnt::Face& face = font_.face();
    characters_.push_back(character);
    const std::string text = support::to_utf8(character);
    // The character was pushed just before, so the first one gets 1 and CID 0 stays free. The
    // width is rounded before the division, such as 600 to 0.6, so it agrees with what add_to
    // writes.
    code->second = {
        .value = static_cast<uint32_t>(characters_.size()),
        .length = 2,
        .text = support::is_joined_shape(character) ? support::to_plain_letters(text) : text,
        .is_text_copied = true,
        .width = scaled(face, *face.glyph_advance(*face.glyph_index(character))) / 1000.0};
  }
  return code->second;
}

Result<> EmbeddedFont::make_subset() {
  // Glyph 0 takes the place of CID 0, so that each later position in the list equals its
  // character's CID.
  std::vector<uint16_t> glyphs = {0};
  for (const char32_t c : characters_) glyphs.push_back(*font_.face().glyph_index(c));
  // The limit also keeps the cast to 16 bits in add_to from losing anything.
  auto subset = characters_.size() <= kMaxCid ? subset_font(font_.face(), glyphs) : std::nullopt;
  if (!subset) return fail(ManipError(ManipError::Other, "the Unicode font cannot be subset"));
  subset_ = *std::move(subset);
  return {};
}

Dictionary EmbeddedFont::descriptor() const {
  constexpr int kFixedPitch = 1;
  constexpr int kSymbolic = 4;
  constexpr int kItalic = 64;
  const sfnt::Face& face = font_.face();
  const sfnt::FaceMetrics metrics = face.metrics();
  // A monospaced italic face gets 4 + 1 + 64 = 69 as its flags, and a weight of 400 gives a StemV
  // of 80.
  return {{"Type", "FontDescriptor"},
          {"Flags", kSymbolic | (metrics.is_monospace ? kFixedPitch : 0) |
                        (metrics.is_italic ? kItalic : 0)},
          {"FontBBox", font_box(face)},
          {"ItalicAngle", metrics.is_italic ? -12 : 0},
          {"Ascent", scaled(face, metrics.ascender)},
          {"Descent", scaled(face, metrics.descender)},
          {"CapHeight", scaled(face, metrics.cap_height.value_or(metrics.ascender))},
          {"StemV", metrics.weight / 5}};
}

ObjectId EmbeddedFont::add_to(Document& document) && {
  std::vector<Type0Font::Character> characters;
  for (const char32_t c : characters_) {
    const text_run::Code& code = codes_.at(c);
    characters.push_back(
        {static_cast<uint16_t>(code.value), code.text, std::lround(code.width * 1000)});
  }
  // Only the program and the glyphs are moved out below, so this reference stays good.
  const std::string& name = subset_.postscript_name;
  return Type0Font{.postscript_name = name.empty() ? "Unicode" : name,
                   .program = std::move(subset_.program),
                   .true_type_glyphs = std::move(subset_.glyphs),
                   .descriptor = descriptor(),
                   .characters = std::move(characters)}
      .add_to(document);
}

}  // namespace pdf_manip
