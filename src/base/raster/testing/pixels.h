// Looking at pixel maps in tests.
#pragma once

#include <string>

#include "base/raster/pixmap.h"

namespace raster {

inline constexpr Pixel kRed = premultiply(255, 0, 0);
inline constexpr Pixel kGreen = premultiply(0, 255, 0);
inline constexpr Pixel kBlue = premultiply(0, 0, 255);

// The sum of all alphas, in whole pixels.
inline double painted_area(const Pixmap& pixels) {
  double sum = 0;
  for (const Pixel pixel : pixels.values()) sum += alpha_of(pixel) / 255.0;
  return sum;
}

// The largest difference in any channel.
inline int distance(Pixel a, Pixel b) {
  int most = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    most = std::max(most, std::abs(static_cast<int>((a >> shift) & 0xFF) -
                                   static_cast<int>((b >> shift) & 0xFF)));
  }
  return most;
}

// A character for the alpha of each pixel of a row: '#' opaque, '.' transparent, '+' between.
inline std::string sketch(const Pixmap& pixels, int y) {
  std::string text;
  for (const Pixel pixel : pixels.row(y, pixels.area().x0, pixels.area().x1)) {
    text += alpha_of(pixel) == 255 ? '#' : alpha_of(pixel) == 0 ? '.' : '+';
  }
  return text;
}

}  // namespace raster
