#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "base/raster/pixmap.h"

namespace pdf_engine {

struct RenderOptions {
  // Lowers the resolution until the page has about this many pixels. Has no effect when it is 0 or
  // a size is forced.
  std::optional<uint32_t> max_pixels;
  double dpi = 150;
  // Red, green, blue and straight alpha, from 0 to 1.
  std::array<float, 4> background{1, 1, 1, 1};
  // A forced size crops or pads the page; it does not scale it.
  std::optional<uint16_t> width;
  std::optional<uint16_t> height;
  bool draw_annotations = true;
  bool low_precision = false;
  // Where the pixels go, if not on the heap.
  raster::PixelAllocator allocate;
};

// Premultiplied RGBA, row by row from the top.
using RenderedPage = raster::Pixmap;

}  // namespace pdf_engine
