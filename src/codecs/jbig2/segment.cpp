/*
 * Cuts JBIG2 streams into segments and reads the header fields that several kinds of them share.
 * Each stream goes through one loop that parses a header, borrows the data behind it and appends
 * the result to a common list; the globals go first, and the list is then sorted by number. The
 * page lookup works on that list and turns to the end-of-stripe segments when the page leaves its
 * height open. The first error ends the parse.
 */
#include "codecs/jbig2/segment.h"

namespace tavorine_jbig2 {
namespace {

using namespace std::string_view_literals;

// Marks an open value in three places: the data length of a segment, the last row of a stripe and
// the height of the page.
constexpr uint32_t kUnknown = 0xFFFFFFFF;

// Has to stay in ascending order, since parse_segment looks types up by binary search.
constexpr uint8_t kKnownTypes[] = {0,  4,  6,  7,  16, 20, 22, 23, 36, 38, 39,
                                   40, 42, 43, 48, 49, 50, 51, 52, 53, 54, 62};

// Passes over the retention flags as well.
Result<uint32_t> parse_referred_count(Reader& reader) {
  TRY_ASSIGN(uint32_t count, reader.read_bits(3));
  if (count <= 4) {
    reader.align();
    return count;
  }
  // Up to 4 is the count itself and 7 announces a 29-bit count, so 5 and 6 have no meaning.
  if (count != 7) return fail(SegmentError::InvalidReferredCount);
  TRY_ASSIGN(count, reader.read_bits(29));
  // One retention bit for each referred segment and one for this segment, rounded up to bytes: 7
  // references need 8 bits, or 1 byte, and 8 need 9 bits, or 2 bytes.
  TRY(reader.read_bytes(count / 8 + 1));
  return count;
}

Result<> parse_referred_segments(Reader& reader, Segment& segment) {
  TRY_ASSIGN(const uint32_t count, parse_referred_count(reader));
  const uint32_t own = segment.segment_number;
  // References point to smaller numbers, so segment 256 can name 255 at most and one byte is
  // enough.
  const unsigned bits = own <= 256 ? 8 : own <= 65536 ? 16 : 32;
  for (uint32_t i = 0; i < count; ++i) {
    TRY_ASSIGN(const uint32_t number, reader.read_bits(bits));
    // Rules out cycles, and lets the sort in parse_segments put a segment after those it refers
    // to.
    if (number >= own) return fail(SegmentError::InvalidReference);
    TRY(segment.referred_segments.push_back(number));
  }
  return {};
}

// The length of a generic region's data, which end with a marker and a row count (7.2.7).
Result<size_t> find_data_length(Bytes data) {
  constexpr size_t kHeaderSize = 18;
  constexpr size_t kTrailerSize = 6;
  if (data.size() < kHeaderSize) return fail(ParseError::UnexpectedEof);
  // The region info takes 17 bytes, so byte 17 holds the flags of the generic region. The lowest
  // bit selects MMR and with it the marker.
  const bool mmr = bit_field(data[kHeaderSize - 1], 0);
  const auto marker = support::find(data, mmr ? "\0\0"sv : "\xFF\xAC"sv, kHeaderSize);
  // The row count takes 4 bytes after the 2 of the marker: a marker at 30 gives a length of 36.
  if (!marker || *marker + kTrailerSize > data.size()) return fail(SegmentError::MissingEndMarker);
  return *marker + kTrailerSize;
}

Result<Segment> parse_segment(Reader& reader, Budget& budget) {
  Segment segment{Buffer<uint32_t>(budget)};
  uint8_t flags = 0;
  TRY(reader.read_fields(segment.segment_number, flags));
  const uint8_t type = bit_field(flags, 0, 6);
  if (!std::ranges::binary_search(kKnownTypes, type)) return fail(SegmentError::UnknownType);
  segment.segment_type = static_cast<SegmentType>(type);
  TRY(parse_referred_segments(reader, segment));
  // The page association means nothing in a stream of one page.
  TRY(reader.read_bytes(bit_field(flags, 6) ? 4 : 1));

  TRY_ASSIGN(size_t length, reader.read_bits(32));
  if (length == kUnknown) {
    segment.length_was_unknown = true;
    TRY_ASSIGN(length, find_data_length(reader.tail()));
  }
  TRY_ASSIGN(segment.data, reader.read_bytes(length));
  return segment;
}

Result<> parse_segments_sequential(Bytes data, Buffer<Segment>& segments, Budget& budget) {
  for (Reader reader(data); !reader.at_end();) {
    TRY_ASSIGN(Segment segment, parse_segment(reader, budget));
    const bool is_last = segment.segment_type == SegmentType::EndOfFile;
    TRY(segments.push_back(std::move(segment)));
    // Ends this stream alone: after an end-of-file segment in the globals, parse_segments still
    // goes on to the data.
    if (is_last) break;
  }
  return {};
}

Result<uint32_t> height_of_stripes(std::span<const Segment> segments) {
  uint32_t height = 0;
  for (const Segment& segment : segments) {
    if (segment.segment_type != SegmentType::EndOfStripe || segment.data.size() != 4) continue;
    const auto last_row = support::load_big_endian<uint32_t>(segment.data.data());
    // Rows count from 0, so a last row of 99 means a height of 100. The unknown value would wrap
    // to 0.
    if (last_row != kUnknown) height = std::max(height, last_row + 1);
  }
  if (height == 0) return fail(FormatError::UnknownPageHeight);
  return height;
}

}  // namespace

Result<Buffer<Segment>> parse_segments(Bytes data, Bytes globals, Budget& budget) {
  Buffer<Segment> segments(budget);
  TRY(parse_segments_sequential(globals, segments, budget));
  TRY(parse_segments_sequential(data, segments, budget));
  // Stable, so that among equal numbers the segments of the globals stay first.
  std::ranges::stable_sort(segments, {}, &Segment::segment_number);
  return segments;
}

Result<CombinationOperator> to_combination_operator(uint8_t value) {
  const auto op = static_cast<CombinationOperator>(value);
  if (op > CombinationOperator::Replace) return fail(RegionError::InvalidCombinationOperator);
  return op;
}

Result<RegionSegmentInfo> parse_region_segment_info(Reader& reader) {
  constexpr uint8_t kColourExtension = 0x08;
  RegionSegmentInfo info;
  uint8_t flags = 0;
  TRY(reader.read_fields(info.width, info.height, info.x, info.y, flags));
  // The colour bit is dropped before the range check, so 0x0A gives operator 2. Other high bits
  // still count towards the value.
  TRY_ASSIGN(info.combination_operator, to_combination_operator(flags & ~kColourExtension));
  return info;
}

Result<PageInformation> find_page_information(std::span<const Segment> segments) {
  const auto segment =
      std::ranges::find(segments, SegmentType::PageInformation, &Segment::segment_type);
  if (segment == segments.end()) return fail(FormatError::MissingPageInfo);
  PageInformation page;
  uint32_t x_resolution = 0;
  uint32_t y_resolution = 0;
  uint8_t flags = 0;
  uint16_t striping = 0;
  // The fields make up 19 bytes, and a shorter segment fails even if just the last of them is cut
  // off.
  TRY(Reader(segment->data)
          .read_fields(page.width, page.height, x_resolution, y_resolution, flags, striping));
  page.default_pixel = bit_field(flags, 2);
  if (page.height == kUnknown) {
    TRY_ASSIGN(page.height, height_of_stripes(segments));
  }
  return page;
}

}  // namespace tavorine_jbig2
