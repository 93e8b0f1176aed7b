// The binary form of a CMap, which tools/pack_cmaps writes. Integers are big-endian.
//
//   collection  u32 size of the two codes, the delta code, the length code, then the files
//   code        u16 symbols, u8 longest length, u16 count for each length, the symbols in order
//   file        kMagic, kVersion, u32 size with this head, records
//   record      u8 type, u32 size with this head, payload
//
// Mappings come in segments, sorted by code: a u16 count; a stream of the codes skipped before each
// entry; for ranges, a stream of their sizes less 2; then each entry's CID or UTF-16 units. A
// stream is a u32 size and Huffman codes. After the first entry, CID 0 continues the entry before.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace pdf_font::cmap::bcmap {

inline constexpr std::string_view kMagic = "bcmap";
inline constexpr uint8_t kVersion = 1;
inline constexpr size_t kFileSizeOffset = 6;
inline constexpr size_t kFileHeadSize = 10;
inline constexpr size_t kRecordHeadSize = 5;

enum class RecordType : uint8_t {
  // Types 1 to 8 are CID segments: ranges, then single codes, for each code length.
  UseCMap = 9,
  Notdef = 10,  // u8 code length, u16 count, then start, end and u16 CID of each range
  WritingMode = 11,
  Codespace = 12,  // u8 count, then u8 code length, low and high of each range
  Name = 13,
  SystemInfo = 14,  // registry, NUL, ordering, NUL, u16 supplement
  // bf segments. In the first two, each destination starts with a u8 count of its units.
  BfRangesCounted = 15,
  BfSinglesCounted = 16,
  BfSingles1 = 17,
  BfSingles2 = 18,
  BfSingles3 = 19,
  BfSingles4 = 20,
  BfRanges1 = 21,
  BfRanges2 = 22,
};

// How the entries of a segment are stored.
struct SegmentForm {
  bool is_bf = false;
  bool has_ranges = false;
  // The bytes in a code of a CID segment, or the units in a bf destination (0 if counted).
  size_t size = 0;

  friend constexpr bool operator==(const SegmentForm&, const SegmentForm&) = default;
};

constexpr bool is_segment(RecordType type) {
  return (type > RecordType{0} && type < RecordType::UseCMap) ||
         (type >= RecordType::BfRangesCounted && type <= RecordType::BfRanges2);
}

// `type` is that of a segment.
constexpr SegmentForm segment_form(RecordType type) {
  using enum RecordType;
  const auto number = static_cast<size_t>(type);
  if (type < UseCMap) return {false, number % 2 == 1, (number + 1) / 2};
  if (type == BfRangesCounted) return {true, true, 0};
  if (type <= BfSingles4) return {true, false, number - static_cast<size_t>(BfSinglesCounted)};
  return {true, true, type == BfRanges1 ? size_t{1} : size_t{2}};
}

}  // namespace pdf_font::cmap::bcmap
