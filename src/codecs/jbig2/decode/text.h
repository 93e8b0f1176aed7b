// Text regions: symbols placed along strips (ITU-T T.88, 6.4 and 7.4.3). The coordinate S runs
// along a strip and T across it.
#pragma once

#include "codecs/jbig2/entropy_decoder.h"

namespace tavorine_jbig2::text {

enum class ReferenceCorner : uint8_t { BottomLeft, TopLeft, BottomRight, TopRight };

// How the instances are coded and drawn. The defaults are those of an aggregate symbol.
struct Placement {
  uint32_t instance_count = 0;
  // Present if instances may be refined.
  std::optional<generic_refinement::Template> refinement;
  uint8_t log_strip_size = 0;
  ReferenceCorner corner = ReferenceCorner::TopLeft;
  // Strips run down the page.
  bool transposed = false;
  CombinationOperator combination_operator = CombinationOperator::Or;
  int8_t delta_s_offset = 0;
};

struct TextRegionHeader {
  RegionSegmentInfo region;
  Placement placement;
  bool default_pixel = false;
  // Present for Huffman coding, and then the flags select the other tables.
  std::optional<HuffmanTable> symbol_id_table;
  uint16_t huffman_flags = 0;
  Bytes data;
};

Result<TextRegionHeader> parse(Reader& reader, size_t symbol_count, Budget& budget);

// The target is filled with the default pixel.
Result<> decode_into(const TextRegionHeader& header, const Symbols& symbols,
                     std::span<const HuffmanTable* const> custom_tables, Bitmap& target,
                     Budget& budget);

// Draws the instances that `decoder` reads next.
Result<> decode_with(EntropyDecoder& decoder, const Symbols& symbols, const Placement& placement,
                     Bitmap& target);

}  // namespace tavorine_jbig2::text
