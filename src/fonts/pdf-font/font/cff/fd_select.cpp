/*
 * Finds the font DICT of a glyph, from an array with a byte per glyph or from sorted ranges.
 * FdSelect::parse settles which bytes may be read, and font_dict_index relies on that.
 */
#include "fonts/pdf-font/font/cff/fd_select.h"

#include <algorithm>

#include "base/support/binary_reader.h"
#include "base/support/work.h"

namespace pdf_font::font::cff {
namespace {

constexpr size_t kRangeSize = 3;

}  // namespace

std::optional<FdSelect> FdSelect::parse(support::Bytes program, uint32_t offset,
                                        uint16_t number_of_glyphs) {
  if (offset >= program.size()) return std::nullopt;
  support::BinaryReader reader(program.subspan(size_t{offset} + 1));
  FdSelect select;
  if (program[offset] == 0) {
    const auto per_glyph = reader.read_bytes(number_of_glyphs);
    if (!per_glyph) return std::nullopt;
    select.per_glyph_ = *per_glyph;
    return select;
  }
  if (program[offset] != 3) return std::nullopt;

  // Ranges that are cut off cost only their own glyphs.
  const uint16_t count = reader.read<uint16_t>().value_or(0);
  if (count == 0xFFFF || reader.remaining() < sizeof(uint16_t)) return select;
  select.ranges_ = reader.tail();
  // Two bytes are set aside so that range_start can also read the number behind the last range.
  // With 11 bytes left, (11 - 2) / 3 = 3 ranges are kept.
  select.range_count_ =
      std::min<size_t>(count, (reader.remaining() - sizeof(uint16_t)) / kRangeSize);
  for (size_t range = 0; range < select.range_count_; ++range) {
    if (select.range_start(range) > select.range_start(range + 1)) select.ranges_ascend_ = false;
  }
  return select;
}

std::optional<uint8_t> FdSelect::font_dict_index(uint16_t glyph) const {
  if (glyph < per_glyph_.size()) return per_glyph_[glyph];

  size_t low = 0;
  size_t high = range_count_;
  // Halving needs ascending starts; otherwise all ranges stay in the scan below, and the work
  // charged grows with them.
  while (ranges_ascend_ && high - low > 1) {
    const size_t middle = (low + high) / 2;
    (glyph < range_start(middle) ? high : low) = middle;
  }
  constexpr uint64_t kWorkPerRange = 2;
  support::spend_work(kWorkPerRange * (high - low));
  for (size_t range = low; range < high; ++range) {
    // Still checked after halving, as the glyph may lie before the first range or at or past the
    // closing number.
    if (glyph >= range_start(range) && glyph < range_start(range + 1)) return range_value(range);
  }
  return std::nullopt;
}

uint16_t FdSelect::range_start(size_t range) const {
  return support::load_big_endian<uint16_t>(&ranges_[range * kRangeSize]);
}

uint8_t FdSelect::range_value(size_t range) const { return ranges_[range * kRangeSize + 2]; }

}  // namespace pdf_font::font::cff
