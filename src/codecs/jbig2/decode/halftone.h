// Halftone regions: patterns on a grid (ITU-T T.88, 6.6 and 7.4.5).
#pragma once

#include "codecs/jbig2/decode/pattern.h"
#include "codecs/jbig2/segment.h"

namespace tavorine_jbig2::halftone {

// The origin and the vector have 8 fractional bits.
struct Grid {
  uint32_t columns = 0;
  uint32_t rows = 0;
  int32_t x = 0;
  int32_t y = 0;
  uint16_t vector_x = 0;
  uint16_t vector_y = 0;
};

struct HalftoneRegionHeader {
  RegionSegmentInfo region;
  bool mmr = false;
  uint8_t template_number = 0;
  bool enable_skip = false;
  // Of a pattern with the region.
  CombinationOperator combination_operator{};
  bool default_pixel = false;
  Grid grid;
  Bytes data;
};

Result<HalftoneRegionHeader> parse(Reader& reader);

// The target is filled with the default pixel.
Result<> decode_into(const HalftoneRegionHeader& header,
                     const pattern::PatternDictionary& dictionary, Bitmap& target, Budget& budget);

}  // namespace tavorine_jbig2::halftone
