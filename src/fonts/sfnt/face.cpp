/*
 * Finds a font's tables through its directory and answers questions about the font from their
 * bytes. `Face::parse` picks the face within a collection and requires a complete directory; the
 * constructor then reads once what glyph lookups need, while `metrics` and `is_garbled` look their
 * tables up at each call. A missing table is an empty span, whose fields read as zero or as
 * nothing, so callers get defaults instead of errors. Directory searches are linear and pay for
 * their work.
 */
#include "fonts/sfnt/face.h"

#include <algorithm>

#include "base/support/work.h"
#include "fonts/sfnt/fields.h"

namespace sfnt {
namespace {

using support::Bytes;

constexpr size_t kRecordSize = 16;
constexpr size_t kLongMetricSize = 4;

// At most `size` bytes from `offset` on.
Bytes clamped(Bytes data, uint64_t offset, uint64_t size) {
  // Must come before the subtraction below, which would wrap for an offset past the end.
  if (offset > data.size()) return {};
  return data.subspan(offset, std::min<uint64_t>(size, data.size() - offset));
}

std::string_view tag_at(Bytes data, uint64_t offset) {
  return support::as_text(clamped(data, offset, 4));
}

std::optional<uint32_t> directory_offset(Bytes data, uint32_t index) {
  // A file that is no collection acts as one with a single face, whose directory starts at 0.
  if (tag_at(data, 0) != "ttcf") return index == 0 ? std::optional(0U) : std::nullopt;
  if (index >= uint32_at(data, 8)) return std::nullopt;
  return field<uint32_t>(data, 12 + 4 * uint64_t{index});
}

}  // namespace

std::optional<Face> Face::parse(Bytes data, uint32_t index) {
  const auto offset = directory_offset(data, index);
  if (!offset) return std::nullopt;
  const std::string_view tag = tag_at(data, *offset);
  if (uint32_at(data, *offset) != 0x00010000 && tag != "true" && tag != "OTTO") return std::nullopt;
  const size_t count = uint16_at(data, uint64_t{*offset} + 4);
  // The whole directory must be there, though the tables it points at need not be. `table` relies
  // on `records_` holding whole records.
  const auto records = support::slice(data, uint64_t{*offset} + 12, count * kRecordSize);
  if (!records) return std::nullopt;
  return Face(data, index, *records);
}

// `table` reads `data_` and `records_`, so both must stay declared before the members that are
// initialized through it.
Face::Face(Bytes data, uint32_t index, Bytes records)
    : data_(data),
      index_(index),
      records_(records),
      units_per_em_(uint16_at(table("head"), 18)),
      number_of_glyphs_(uint16_at(table("maxp"), 4)),
      long_metrics_(clamped(table("hmtx"), 0, uint16_at(table("hhea"), 34) * kLongMetricSize)),
      cmap_subtables_(read_cmap(table("cmap"))) {}

Bytes Face::table(std::string_view tag) const {
  constexpr uint64_t kWorkPerRecord = 2;
  support::spend_work(kWorkPerRecord * records_.size() / kRecordSize);
  // Writers of subsets do not always sort the directory.
  for (size_t record = 0; record < records_.size(); record += kRecordSize) {
    if (tag_at(records_, record) == tag) {
      // Offsets count from the start of the whole data, within a collection too. The first of two
      // records with the same tag wins.
      return clamped(data_, uint32_at(records_, record + 8), uint32_at(records_, record + 12));
    }
  }
  return {};
}

std::optional<uint16_t> Face::glyph_advance(uint32_t glyph) const {
  const size_t count = long_metrics_.size() / kLongMetricSize;
  if (glyph >= number_of_glyphs_ || count == 0) return std::nullopt;
  // Glyphs past the last long metric share its advance: with 3 metrics, glyph 10 takes that of
  // glyph 2.
  return uint16_at(long_metrics_, std::min<size_t>(glyph, count - 1) * kLongMetricSize);
}

FaceMetrics Face::metrics() const {
  constexpr uint16_t kItalicOrOblique = 0x0201;
  constexpr uint16_t kUseTypoMetrics = 0x0080;
  const Bytes hhea = table("hhea");
  const Bytes os2 = table("OS/2");

  FaceMetrics metrics{.ascender = int16_at(hhea, 4),
                      .descender = int16_at(hhea, 6),
                      .is_monospace = uint32_at(table("post"), 12) != 0};
  const auto selection = field<uint16_t>(os2, 62);
  // Without this field of 'OS/2', the style bits of 'head' give just bold or regular, and the
  // metrics of 'hhea' stand.
  if (!selection) {
    const uint16_t mac_style = uint16_at(table("head"), 44);
    metrics.weight = (mac_style & 1) != 0 ? 700 : 400;
    metrics.is_italic = (mac_style & 2) != 0;
    return metrics;
  }
  metrics.weight = uint16_at(os2, 4);
  metrics.is_italic = (*selection & kItalicOrOblique) != 0;
  // The typographic metrics also step in where 'hhea' is missing or zero.
  if ((*selection & kUseTypoMetrics) != 0 || (metrics.ascender == 0 && metrics.descender == 0)) {
    metrics.ascender = int16_at(os2, 68);
    metrics.descender = int16_at(os2, 70);
  }
  // Older versions of the table have no heights. If a newer one is cut off, `field` leaves them
  // unset.
  if (uint16_at(os2, 0) >= 2) {
    metrics.x_height = field<int16_t>(os2, 86);
    metrics.cap_height = field<int16_t>(os2, 88);
  }
  return metrics;
}

bool Face::is_garbled() const {
  constexpr size_t kHeaderSize = 32;
  const Bytes post = table("post");
  if (post.size() < kHeaderSize) return false;
  // The minor number is the first hexadecimal digit of the lower half.
  const uint32_t version = uint32_at(post, 0) >> 12;
  // Versions 1, 2, 2.5 and 3 after the shift: 0x00025000 becomes 0x25. One of these ends the
  // check, whatever the glyphs look like.
  if (version == 0x10 || version == 0x20 || version == 0x25 || version == 0x30) return false;

  const Bytes glyphs = table("glyf");
  const Bytes places = table("loca");
  support::spend_work(places.size());
  const bool is_long = uint16_at(table("head"), 50) != 0;
  for (size_t i = 0; i < places.size(); i += is_long ? 4 : 2) {
    // The short form stores half of each offset, so a stored 6 means byte 12.
    const uint64_t place = is_long ? uint32_at(places, i) : 2 * uint16_at(places, i);
    const bool is_inside_out = int16_at(glyphs, place + 2) > int16_at(glyphs, place + 6);
    // Fields past the end read as 0 and make no impossible box, so the place needs its own test.
    // It may equal the size, as the closing entry does.
    if (is_inside_out || place > glyphs.size()) return true;
  }
  return false;
}

bool Face::lists_glyph_names() const { return uint32_at(table("post"), 0) == 0x00020000; }

std::optional<uint16_t> Face::glyph_index(char32_t character) const {
  // Goes in table order, not by rank as the inverse map does.
  for (const CmapSubtable& subtable : cmap_subtables_) {
    if (!subtable.is_unicode()) continue;
    if (const auto glyph = subtable.glyph_index(character)) return glyph;
  }
  return std::nullopt;
}

}  // namespace sfnt
