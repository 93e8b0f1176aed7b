#pragma once

#include <array>

#include "base/raster/pixmap.h"

namespace raster {

// A factor for every pixel, stored only where it varies.
struct Mask {
  Coverage inside;
  uint8_t outside = 0;

  // `surroundings` is the colour of whatever lies outside the pixel map.
  static Mask from_alpha(const Pixmap& pixels, Pixel surroundings = kTransparent);
  static Mask from_luminance(const Pixmap& pixels, Pixel surroundings = kTransparent);

  // Replaces each value by its entry in the table.
  void remap(const std::array<uint8_t, 256>& table);
  // Multiplies `row`, which holds the pixels of row `y` from `x` on, by the mask.
  void apply(int x, int y, std::span<uint8_t> row) const;
};

}  // namespace raster
