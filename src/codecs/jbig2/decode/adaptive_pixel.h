#pragma once

#include "codecs/jbig2/bitmap.h"

namespace tavorine_jbig2 {

// A pixel of a context template that the encoder places, relative to the pixel being decoded.
struct AdaptivePixel {
  // Its values for the eight pixels from (at_x, at_y) on, the first in the top bit.
  uint32_t window(const Bitmap& bitmap, int64_t at_x, int64_t at_y) const {
    return bitmap.window(at_x + x, at_y + y) & 0xFF000000;
  }

  // Rows are written a byte at a time, so a close neighbour on the left may not be in the window
  // yet. This is its bit among the pixels just decoded, the latest lowest; 0 for any other pixel.
  uint32_t recent_mask() const { return y == 0 && x < 0 && x > -8 ? 1U << (-x - 1) : 0; }

  friend bool operator==(AdaptivePixel, AdaptivePixel) = default;

  int16_t x = 0;
  int16_t y = 0;
};

}  // namespace tavorine_jbig2
