/*
 * Turns character codes into glyphs, and glyphs back into characters, straight from the big-endian
 * bytes of a 'cmap' table. `read_cmap` only notes where the subtables lie; decoding waits until a
 * lookup or a walk asks for it. Formats 4, 12 and 13 share one binary search and one walk, through
 * the views `Segments` and `Groups`, while the other supported formats compute the place of a
 * glyph directly. Reads beyond the data give zero instead of failing, and glyph 0 counts as no
 * glyph throughout. Walks pay through `spend_work` before they visit codes.
 */
#include "fonts/sfnt/cmap.h"

#include <algorithm>

#include "base/support/utf.h"
#include "base/support/work.h"
#include "fonts/sfnt/fields.h"

namespace sfnt {
namespace {

using support::Bytes;

constexpr uint32_t kLastCodePoint = 0x10FFFF;
constexpr uint64_t kWorkPerCode = 5;
// Real fonts have a handful, but all of 65,535 records may point at one huge subtable.
constexpr size_t kMaxSubtables = 64;
constexpr size_t kMaxInvertedSubtables = 8;

// Format 2.
uint16_t high_byte_glyph(Bytes data, uint32_t code) {
  if (code > 0xFFFF) return 0;
  // The keys of the 256 high bytes start at 6 and the subheaders after them at 6 + 512 = 518. A
  // key is the byte offset of a subheader. Zero marks a byte that is a code by itself, so 0x41
  // needs a zero key, and 0x141 a nonzero one for its high byte 1.
  const uint16_t key = uint16_at(data, 6 + 2 * (code > 0xFF ? code >> 8 : code));
  if ((key != 0) != (code > 0xFF)) return 0;
  const size_t header = 518 + key;
  // Wraps to a huge number if the low byte lies before the first code of the subheader, so the one
  // comparison below rejects both sides.
  const uint32_t index = (code & 0xFF) - uint16_at(data, header);
  if (index >= uint16_at(data, header + 2)) return 0;
  // The range offset counts from its own field: with the header at 526 and an offset of 4, the
  // first glyph is at 526 + 6 + 4 = 536.
  const uint16_t glyph = uint16_at(data, header + 6 + uint16_at(data, header + 6) + 2 * index);
  return glyph == 0 ? 0 : glyph + uint16_at(data, header + 4);
}

// Format 4.
struct Segments {
  Bytes data;
  uint32_t count = uint16_at(data, 6) / 2;

  // The ends start at 14. Two bytes of padding follow them, then the starts, deltas and range
  // offsets, which is why the other arrays count from 16.
  uint32_t last(uint32_t i) const { return uint16_at(data, 14 + 2 * i); }
  uint32_t first(uint32_t i) const { return uint16_at(data, 16 + 2 * (count + i)); }

  uint16_t glyph(uint32_t i, uint32_t code) const {
    const uint16_t delta = uint16_at(data, 16 + 2 * (2 * count + i));
    const size_t place = 16 + 2 * (3 * count + i);
    const uint16_t offset = uint16_at(data, place);
    // The sum wraps at 16 bits: code 0x41 with delta 0xFFC0 gives 0x10001, hence glyph 1.
    if (offset == 0) return code + delta;
    if (offset == 0xFFFF) return 0;
    // The offset counts from where it is stored, so `place` has to be the position of this very
    // entry. A stored 0 stays 0 and does not get the delta.
    const uint16_t glyph = uint16_at(data, place + offset + 2 * (code - first(i)));
    return glyph == 0 ? 0 : glyph + delta;
  }
};

// Formats 12 and 13.
struct Groups {
  Bytes data;
  bool is_many_to_one;
  // Held to the 12-byte groups that fit after the 16-byte header: a stated 0xFFFFFFFF over 28
  // bytes becomes 1. The inner `max` keeps the subtraction from wrapping on shorter data. `data`
  // must be declared first, as this reads it.
  uint32_t count =
      std::min<size_t>(uint32_at(data, 12), (std::max<size_t>(data.size(), 16) - 16) / 12);

  uint32_t first(uint32_t i) const { return uint32_at(data, 16 + 12 * uint64_t{i}); }
  uint32_t last(uint32_t i) const { return uint32_at(data, 20 + 12 * uint64_t{i}); }

  uint16_t glyph(uint32_t i, uint32_t code) const {
    const uint64_t start = uint32_at(data, 24 + 12 * uint64_t{i});
    // Added in 64 bits, so that a glyph past 0xFFFF is noticed and dropped instead of wrapping:
    // 0xFFFE + 2 maps to nothing.
    const uint64_t glyph = is_many_to_one ? start : start + (code - first(i));
    return glyph <= 0xFFFF ? glyph : 0;
  }
};

// Needs ranges sorted by their ends. The search looks at ends alone, so the start must still be
// checked, or a code in a gap would get a glyph from the range after it.
template <typename Ranges>
uint16_t ranged_glyph(const Ranges& ranges, uint32_t code) {
  const uint32_t i = find_range(ranges.count, code, [&](uint32_t n) { return ranges.last(n); });
  return i < ranges.count && ranges.first(i) <= code ? ranges.glyph(i, code) : 0;
}

// `code` never goes back between ranges, which keeps the visits ascending and unique even if
// ranges overlap or are unsorted. After 0 to 0xFF, a range from 0x80 to 0x1FF goes on at 0x100.
template <typename Ranges, typename Visit>
void walk(const Ranges& ranges, Visit visit) {
  support::spend_work(kWorkPerCode * ranges.count);
  uint32_t code = 0;
  for (uint32_t i = 0; i < ranges.count; ++i) {
    const uint32_t last = std::min(ranges.last(i), kLastCodePoint);
    if (ranges.first(i) > last) continue;
    code = std::max(code, ranges.first(i));
    // Paid before the visits, and just for codes not yet passed.
    if (code <= last) support::spend_work(kWorkPerCode * (last - code + 1));
    for (; code <= last; ++code) {
      if (const uint16_t glyph = ranges.glyph(i, code)) visit(code, glyph);
    }
  }
}

// Formats 6 and 10.
uint16_t trimmed_glyph(Bytes data, size_t glyphs, uint32_t first, uint32_t count, uint32_t code) {
  // The first test must come first, because the subtraction would wrap for a smaller code.
  if (code < first || code - first >= count) return 0;
  return uint16_at(data, glyphs + 2 * uint64_t{code - first});
}

uint16_t glyph_or_zero(const CmapSubtable& subtable, uint32_t code) {
  const Bytes data = subtable.data;
  switch (subtable.format) {
    case 0: return code < 256 ? field<uint8_t>(data, 6 + code).value_or(0) : 0;
    case 2: return high_byte_glyph(data, code);
    case 4: return ranged_glyph(Segments{data}, code);
    case 6: return trimmed_glyph(data, 10, uint16_at(data, 6), uint16_at(data, 8), code);
    case 10: return trimmed_glyph(data, 20, uint32_at(data, 12), uint32_at(data, 16), code);
    case 12:
    case 13: return ranged_glyph(Groups{data, subtable.format == 13}, code);
    default: return 0;
  }
}

// The lower, the wider the repertoire.
size_t rank(const CmapSubtable& subtable) {
  constexpr std::pair<uint16_t, uint16_t> kOrder[] = {{3, 10}, {0, 6}, {0, 4}, {3, 1}, {0, 3}};
  // A pair that is not listed ranks last, with 5, because the search then gives the end of the
  // array.
  return std::ranges::find(kOrder, std::pair(subtable.platform_id, subtable.encoding_id)) - kOrder;
}

}  // namespace

bool CmapSubtable::is_unicode() const {
  return platform_id == 0 || is(3, 1) || (is(3, 10) && (format == 12 || format == 13));
}

std::optional<uint16_t> CmapSubtable::glyph_index(uint32_t code) const {
  const uint16_t glyph = glyph_or_zero(*this, code);
  return glyph != 0 ? std::optional(glyph) : std::nullopt;
}

void CmapSubtable::for_each_mapping(
    support::FunctionRef<void(uint32_t code, uint16_t glyph)> visit) const {
  if (format == 4) return walk(Segments{data}, visit);
  if (format == 12 || format == 13) return walk(Groups{data, format == 13}, visit);
  if (format == 8 || format > 10) return;
  // These formats are walked by trying each code, so format 10 pays for all of Unicode however few
  // codes it maps.
  const uint32_t last = format == 0 ? 0xFF : format == 10 ? kLastCodePoint : 0xFFFF;
  support::spend_work(kWorkPerCode * last);
  for (uint32_t code = 0; code <= last; ++code) {
    if (const auto glyph = glyph_index(code)) visit(code, *glyph);
  }
}

std::vector<CmapSubtable> read_cmap(Bytes table) {
  std::vector<CmapSubtable> subtables;
  for (size_t i = 0; i < std::min<size_t>(uint16_at(table, 2), kMaxSubtables); ++i) {
    const size_t record = 4 + 8 * i;
    const auto offset = field<uint32_t>(table, record + 4);
    // Later records lie even further out, so the loop can end here. A bad subtable offset, in
    // contrast, skips just its own record.
    if (!offset) break;
    if (const auto format = field<uint16_t>(table, *offset)) {
      subtables.push_back({uint16_at(table, record), uint16_at(table, record + 2), *format,
                           table.subspan(*offset)});
    }
  }
  return subtables;
}

std::vector<char32_t> build_truetype_cmap_inverse(std::span<const CmapSubtable> subtables) {
  // Of two with the same rank, the later holds.
  std::vector<CmapSubtable> ranked(subtables.rbegin(), subtables.rend());
  std::erase_if(ranked, [](const CmapSubtable& subtable) { return !subtable.is_unicode(); });
  std::ranges::stable_sort(ranked, {}, rank);
  ranked.resize(std::min(ranked.size(), kMaxInvertedSubtables));

  std::vector<char32_t> characters;
  for (const CmapSubtable& subtable : ranked) {
    // The first character written to a glyph stays. Subtables come by rank and codes ascend, so
    // that is the lowest one of the best-ranked subtable; the others fill the gaps.
    subtable.for_each_mapping([&](uint32_t code, uint16_t glyph) {
      if (glyph >= characters.size()) characters.resize(glyph + 1);
      if (characters[glyph] == 0 && support::is_scalar_value(code)) characters[glyph] = code;
    });
  }
  return characters;
}

}  // namespace sfnt
