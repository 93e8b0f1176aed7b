/*
 * Holds a colour as bytes or as floats and converts between the two. Dividing by 255 turns a byte
 * of 51 into 0.2, and the way back leaves the rounding to raster::quantize.
 */
#pragma once

#include <cstdint>

#include "base/raster/pixel.h"

namespace pdf_interpret {

using raster::quantize;

// sRGB with straight alpha.
struct Rgba8 {
  uint8_t r = 0;
  uint8_t g = 0;
  uint8_t b = 0;
  uint8_t a = 0;

  friend constexpr bool operator==(Rgba8, Rgba8) = default;
};

// The same from 0 to 1.
struct Rgba {
  float r = 0;
  float g = 0;
  float b = 0;
  float a = 0;

  static constexpr Rgba from_bytes(Rgba8 c) {
    return {c.r / 255.0f, c.g / 255.0f, c.b / 255.0f, c.a / 255.0f};
  }
  constexpr Rgba8 to_bytes() const { return {quantize(r), quantize(g), quantize(b), quantize(a)}; }

  friend constexpr bool operator==(Rgba, Rgba) = default;
};

}  // namespace pdf_interpret
