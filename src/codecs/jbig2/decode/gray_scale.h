// Gray-scale images, coded as bit planes (ITU-T T.88, Annex C).
#pragma once

#include "codecs/jbig2/bitmap.h"

namespace tavorine_jbig2::gray_scale {

struct GrayScaleParams {
  uint32_t width = 0;
  uint32_t height = 0;
  unsigned bits_per_value = 0;
  bool mmr = false;
  uint8_t template_number = 0;
  // The values that arithmetic coding leaves out, if any.
  const Bitmap* skip = nullptr;
};

// The values, row after row.
Result<Buffer<uint32_t>> decode(support::Bytes data, const GrayScaleParams& params, Budget& budget);

}  // namespace tavorine_jbig2::gray_scale
