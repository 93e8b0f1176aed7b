// Generic regions (ITU-T T.88, 6.2 and 7.4.6). Every target is white to begin with.
#pragma once

#include <array>

#include "codecs/jbig2/arithmetic_decoder.h"
#include "codecs/jbig2/decode/adaptive_pixel.h"
#include "codecs/jbig2/segment.h"

namespace tavorine_jbig2::generic {

// How the context of a pixel is formed.
struct Template {
  // With the adaptive pixels in their usual places.
  static Template nominal(uint8_t number);

  size_t context_count() const;

  // GBTEMPLATE, 0 to 3.
  uint8_t number = 0;
  // Only template 0 has more than one.
  std::array<AdaptivePixel, 4> adaptive_pixels;
  // TPGDON
  bool typical_prediction = false;
};

struct GenericRegionHeader {
  RegionSegmentInfo region;
  // Absent for MMR coding.
  std::optional<Template> context_template;
  Bytes data;
};

Result<Template> parse_adaptive_template_pixels(Reader& reader, uint8_t template_number);
Result<GenericRegionHeader> parse(Reader& reader, bool length_was_unknown);
Result<> decode_into(const GenericRegionHeader& header, Bitmap& target, Budget& budget);

// `contexts` has at least the template's count. Pixels that are set in `skip` are not coded.
Result<> decode_bitmap_arithmetic_coding(Bitmap& target, const Template& context_template,
                                         ArithmeticDecoder& decoder, std::span<Context> contexts,
                                         Budget& budget, const Bitmap* skip = nullptr);

// Returns the number of bytes consumed. Rows that the data do not reach stay white.
Result<size_t> decode_bitmap_mmr(Bitmap& target, Bytes data, Budget& budget);

}  // namespace tavorine_jbig2::generic
