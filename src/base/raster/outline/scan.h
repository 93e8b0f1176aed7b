// Scan conversion.
#pragma once

#include "base/raster/outline/shape.h"
#include "base/support/functional.h"

namespace raster {

// Neighbouring pixels of one row, and how far each is covered.
struct Span {
  int x;
  int y;
  int size;
  // One value for each pixel, or null if `level` holds for all.
  const uint8_t* covers;
  uint8_t level;

  // The pixels from `from` up to `to`, which may be none.
  Span between(int from, int to) const {
    from = std::clamp(from, x, x + size);
    to = std::clamp(to, from, x + size);
    return {from, y, to - from, covers ? covers + (from - x) : nullptr, level};
  }
  void copy_to(uint8_t* out) const {
    if (covers != nullptr) {
      std::copy_n(covers, size, out);
    } else {
      std::fill_n(out, size, level);
    }
  }
};

using SpanSink = support::FunctionRef<void(const Span&)>;

// Reports the pixels of `window` that the shape covers, and perhaps some beside them, each at most
// once. A polygon must not reach past the sides of the window, and `sink` must not scan.
void scan(const Shape& shape, const Area& window, SpanSink sink);

// The same for every pixel of `window`.
Coverage coverage_of(const Shape& shape, const Area& window);

}  // namespace raster
