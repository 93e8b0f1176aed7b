// Segments (ITU-T T.88, 7.2), and the fields that several kinds of them start with.
#pragma once

#include "codecs/jbig2/bitmap.h"
#include "codecs/jbig2/reader.h"

namespace tavorine_jbig2 {

enum class SegmentType : uint8_t {
  SymbolDictionary = 0,
  IntermediateTextRegion = 4,
  ImmediateTextRegion = 6,
  ImmediateLosslessTextRegion = 7,
  PatternDictionary = 16,
  IntermediateHalftoneRegion = 20,
  ImmediateHalftoneRegion = 22,
  ImmediateLosslessHalftoneRegion = 23,
  IntermediateGenericRegion = 36,
  ImmediateGenericRegion = 38,
  ImmediateLosslessGenericRegion = 39,
  IntermediateGenericRefinementRegion = 40,
  ImmediateGenericRefinementRegion = 42,
  ImmediateLosslessGenericRefinementRegion = 43,
  PageInformation = 48,
  EndOfPage = 49,
  EndOfStripe = 50,
  EndOfFile = 51,
  Profiles = 52,
  Tables = 53,
  ColourPalette = 54,
  Extension = 62,
};

struct Segment {
  // Of a region: whether it is drawn on the page rather than kept for a refinement.
  bool is_immediate() const { return bit_field(static_cast<uint8_t>(segment_type), 1); }

  Buffer<uint32_t> referred_segments;
  uint32_t segment_number = 0;
  SegmentType segment_type{};
  // The data then end with a marker and a row count.
  bool length_was_unknown = false;
  // Borrowed from the input.
  Bytes data;
};

// The segments of both streams, ordered by number.
Result<Buffer<Segment>> parse_segments(Bytes data, Bytes globals, Budget& budget);

struct RegionSegmentInfo {
  uint32_t width = 0;
  uint32_t height = 0;
  int32_t x = 0;
  int32_t y = 0;
  CombinationOperator combination_operator{};
};

Result<RegionSegmentInfo> parse_region_segment_info(Reader& reader);
Result<CombinationOperator> to_combination_operator(uint8_t value);

struct PageInformation {
  uint32_t width = 0;
  uint32_t height = 0;
  bool default_pixel = false;
};

// Of the first page. A height that it leaves open is taken from its stripes.
Result<PageInformation> find_page_information(std::span<const Segment> segments);

}  // namespace tavorine_jbig2
