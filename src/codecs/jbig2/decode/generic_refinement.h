// Bitmaps coded against a similar one (ITU-T T.88, 6.3 and 7.4.7). Every target is white to begin
// with, and is not its own reference.
#pragma once

#include "codecs/jbig2/arithmetic_decoder.h"
#include "codecs/jbig2/decode/adaptive_pixel.h"
#include "codecs/jbig2/segment.h"

namespace tavorine_jbig2::generic_refinement {

// How the context of a pixel is formed.
struct Template {
  size_t context_count() const { return number == 0 ? 1 << 13 : 1 << 10; }

  // GRTEMPLATE, 0 or 1.
  uint8_t number = 0;
  // Of template 0.
  AdaptivePixel in_target;
  AdaptivePixel in_reference;
  // TPGRON
  bool typical_prediction = false;
};

// A bitmap and the place of its top left corner.
struct Reference {
  const Bitmap& bitmap;
  int64_t x = 0;
  int64_t y = 0;
};

struct RefinementRegionHeader {
  RegionSegmentInfo region;
  Template context_template;
  Bytes data;
};

// Reads the adaptive pixels, if the template has any.
Result<Template> parse_template(Reader& reader, uint8_t number);
Result<RefinementRegionHeader> parse(Reader& reader);

// The reference is placed on the page.
Result<> decode_into(const RefinementRegionHeader& header, const Reference& reference,
                     Bitmap& target, Budget& budget);

// The reference is placed on the target. `contexts` has at least the template's count.
Result<> decode_bitmap(Bitmap& target, const Reference& reference, const Template& context_template,
                       ArithmeticDecoder& decoder, std::span<Context> contexts, Budget& budget);

}  // namespace tavorine_jbig2::generic_refinement
