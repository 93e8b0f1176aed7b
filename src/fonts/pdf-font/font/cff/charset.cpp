/*
 * Reads the charset of a CFF font in two stages. `CharsetSource::parse` checks the records against
 * the number of glyphs and keeps just the bytes that they take; `Charset` later expands them into
 * one table from glyph to SID and a second one for the way back. Both stages read records with
 * `read_range`, so they agree on where each one ends.
 */
#include "fonts/pdf-font/font/cff/charset.h"

#include <algorithm>

#include "base/support/binary_reader.h"
#include "base/support/checked.h"
#include "fonts/pdf-font/font/cff/predefined.h"

namespace pdf_font::font::cff {
namespace {

constexpr uint32_t kIdCount = 0x10000;

struct SidRange {
  uint32_t first;
  uint32_t count;
};

std::optional<SidRange> read_range(support::BinaryReader& reader, uint8_t format) {
  // The format is also the size of the count: 0 has none, so each record stands for one glyph,
  // while 1 and 2 have that many bytes. In format 1, 00 22 05 gives the six SIDs from 34 to 39.
  const auto record = reader.read_bytes(2 + format);
  if (!record) return std::nullopt;
  const auto more = support::big_endian_value<uint32_t>(record->subspan(2));
  return SidRange{support::load_big_endian<uint16_t>(record->data()), more + 1};
}

std::vector<uint32_t> list_sids(const CharsetSource& source) {
  if (source.predefined) {
    const auto sids = predefined_charset(*source.predefined);
    return {sids.begin(), sids.end()};
  }
  // Glyph 0 has SID 0 and no record.
  std::vector<uint32_t> sids = {0};
  support::BinaryReader reader(source.records);
  while (const auto range = read_range(reader, source.format)) {
    for (uint32_t i = 0; i < range->count && sids.size() < kIdCount; ++i) {
      sids.push_back(range->first + i);
    }
  }
  return sids;
}

}  // namespace

std::optional<CharsetSource> CharsetSource::parse(support::Bytes program, uint32_t offset,
                                                  uint16_t number_of_glyphs) {
  // Small offsets are the numbers of predefined charsets, not positions in the program.
  if (offset < kPredefinedCharsetCount) return CharsetSource{.predefined = offset};
  if (offset >= program.size() || program[offset] > 2) return std::nullopt;

  const uint8_t format = program[offset];
  const support::Bytes rest = program.subspan(size_t{offset} + 1);
  support::BinaryReader reader(rest);
  // Starts at 1 for glyph 0, so a font with a single glyph needs no records.
  uint32_t covered = 1;
  while (covered < number_of_glyphs) {
    const auto range = read_range(reader, format);
    if (!range || range->count == kIdCount) return std::nullopt;
    covered += range->count;
  }
  return CharsetSource{.format = format,
                       .records = rest.first(reader.offset()),
                       .overshoots = covered > number_of_glyphs};
}

Charset::Charset(const CharsetSource& source)
    : sids_(list_sids(source)), glyphs_(std::min(std::ranges::max(sids_) + 1, kIdCount)) {
  // Runs from the last glyph to the first, so that the lowest glyph is written last and wins when
  // several have the same SID.
  for (size_t glyph = sids_.size(); glyph-- > 0;) {
    if (sids_[glyph] < kIdCount) glyphs_[sids_[glyph]] = static_cast<uint16_t>(glyph);
  }
}

std::optional<uint16_t> Charset::gid_to_sid(uint16_t glyph) const {
  return glyph < sids_.size() ? support::checked_cast<uint16_t>(sids_[glyph]) : std::nullopt;
}

std::optional<uint16_t> Charset::sid_to_gid(uint16_t sid) const {
  // A 0 in the table means "none" except for SID 0, which glyph 0 really has.
  if (sid >= glyphs_.size() || (glyphs_[sid] == 0 && sid != 0)) return std::nullopt;
  return glyphs_[sid];
}

}  // namespace pdf_font::font::cff
