#include "edit/pdf-manip/fonts/embedded_font.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>

#include "base/support/binary_reader.h"
#include "base/support/binary_text.h"
#include "base/support/digest.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "edit/pdf-manip/content_editor.h"
#include "edit/pdf-manip/fonts/to_unicode.h"

namespace pdf_manip {
namespace {

using content_editor::compressed_stream;

constexpr size_t kMaxCid = 0xFFFF;

// In thousandths of an em. Whole, because some viewers drop the fraction of a width.
int64_t scaled(const sfnt::Face& face, int units) {
  return std::lround(units * 1000.0 / face.units_per_em());
}

// "ABCDEF+Name", with a tag that follows from the subset.
Name tagged_name(const FontSubset& subset) {
  const ByteVector digest = support::digest(support::DigestAlgorithm::Sha256, {subset.program});
  std::string name;
  for (const uint8_t byte : Bytes(digest).first(6)) name += static_cast<char>('A' + byte % 26);
  return Name(name + "+" + (subset.postscript_name.empty() ? "Unicode" : subset.postscript_name));
}

Array font_box(const sfnt::Face& face) {
  constexpr size_t kOffsetInHead = 36;
  support::BinaryReader reader(
      support::slice(face.table("head"), kOffsetInHead, 8).value_or(Bytes()));
  Array box;
  for (int i = 0; i < 4; ++i) box.emplace_back(scaled(face, reader.read<int16_t>().value_or(0)));
  return box;
}

}  // namespace

bool EmbeddedFont::is_made_of(const unicode_font::UnicodeFont& font) const {
  return &font.face() == &font_.face() ||
         std::ranges::equal(font.face().data(), font_.face().data());
}

bool EmbeddedFont::has(char32_t character) const {
  if (codes_.contains(character)) return true;
  const auto glyph = font_.face().glyph_index(character);
  if (!glyph || !font_.face().glyph_advance(*glyph)) return false;
  if (!outlines_.outline(*glyph).empty()) return true;
  // Spaces, joiners and the like are blank by nature.
  return !support::is_control(character) &&
         (support::is_whitespace(character) || (character >= 0x200B && character <= 0x200F));
}

const text_run::Code& EmbeddedFont::use(char32_t character) {
  const auto [code, is_new] = codes_.try_emplace(character);
  if (is_new) {
    const sfnt::Face& face = font_.face();
    characters_.push_back(character);
    code->second = {
        .value = static_cast<uint32_t>(characters_.size()),
        .length = 2,
        .text = support::to_utf8(character),
        .width = scaled(face, *face.glyph_advance(*face.glyph_index(character))) / 1000.0};
  }
  return code->second;
}

Result<> EmbeddedFont::make_subset() {
  std::vector<uint16_t> glyphs = {0};
  for (const char32_t c : characters_) glyphs.push_back(*font_.face().glyph_index(c));
  auto subset = characters_.size() <= kMaxCid ? subset_font(font_.face(), glyphs) : std::nullopt;
  if (!subset) return fail(ManipError(ManipError::Other, "the Unicode font cannot be subset"));
  subset_ = *std::move(subset);
  return {};
}

Dictionary EmbeddedFont::descriptor(const Name& name) const {
  constexpr int kFixedPitch = 1;
  constexpr int kSymbolic = 4;
  constexpr int kItalic = 64;
  const sfnt::Face& face = font_.face();
  const sfnt::FaceMetrics metrics = face.metrics();
  return {{"Type", "FontDescriptor"},
          {"FontName", name},
          {"Flags", kSymbolic | (metrics.is_monospace ? kFixedPitch : 0) |
                        (metrics.is_italic ? kItalic : 0)},
          {"FontBBox", font_box(face)},
          {"ItalicAngle", metrics.is_italic ? -12 : 0},
          {"Ascent", scaled(face, metrics.ascender)},
          {"Descent", scaled(face, metrics.descender)},
          {"CapHeight", scaled(face, metrics.cap_height.value_or(metrics.ascender))},
          {"StemV", metrics.weight / 5}};
}

Stream EmbeddedFont::to_unicode() const {
  const std::string codespaces[] = {"<0000> <FFFF>"};
  const std::string text = to_unicode_cmap(codespaces, characters_.size(), [&](size_t i) {
    const ByteVector units = support::to_utf16be(support::to_utf8(characters_[i]));
    return fmt::format("<{:04x}> <{}>", i + 1, support::to_hex(units));
  });
  return compressed_stream({}, support::to_vector(text));
}

ObjectId EmbeddedFont::add_to(Document& document) && {
  const Name name = tagged_name(subset_);
  Dictionary description = descriptor(name);
  Dictionary lengths{{"Length1", subset_.program.size()}};
  description.set("FontFile2", document.add_object(compressed_stream(std::move(lengths),
                                                                     std::move(subset_.program))));
  ByteVector cid_to_gid;
  for (const uint16_t glyph : subset_.glyphs) support::append_big_endian(cid_to_gid, glyph);
  Array widths;
  for (const char32_t c : characters_) widths.emplace_back(std::lround(codes_.at(c).width * 1000));

  const ObjectId descendant = document.add_object(Dictionary{
      {"Type", "Font"},
      {"Subtype", "CIDFontType2"},
      {"BaseFont", name},
      {"CIDSystemInfo",
       Dictionary{
           {"Registry", String("Adobe")}, {"Ordering", String("Identity")}, {"Supplement", 0}}},
      {"FontDescriptor", document.add_object(std::move(description))},
      {"W", Array{1, std::move(widths)}},
      {"CIDToGIDMap", document.add_object(compressed_stream({}, std::move(cid_to_gid)))}});
  return document.add_object(Dictionary{{"Type", "Font"},
                                        {"Subtype", "Type0"},
                                        {"BaseFont", name},
                                        {"Encoding", "Identity-H"},
                                        {"DescendantFonts", Array{descendant}},
                                        {"ToUnicode", document.add_object(to_unicode())}});
}

}  // namespace pdf_manip
