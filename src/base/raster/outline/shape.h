// Shapes in device space, ready to be turned into pixels.
#pragma once

#include <span>
#include <variant>

#include "base/raster/pixmap.h"
#include "base/raster/style.h"

namespace raster {

// Coordinates are fixed-point numbers with this many steps to the pixel.
inline constexpr int kSubpixelShift = 8;
inline constexpr int kSubpixels = 1 << kSubpixelShift;

// For a coordinate that lies on a canvas, or less than 65536 pixels before its origin.
inline int to_subpixels(double coordinate) {
  constexpr int kBias = 65536 * kSubpixels;  // so that truncating rounds down
  return static_cast<int>(coordinate * kSubpixels + (kBias + 0.5)) - kBias;
}

struct Edge {
  int x0, y0, x1, y1;
};

// The inside of closed outlines, whose edges it borrows.
struct Polygon {
  std::span<const Edge> outline;
  FillRule rule = FillRule::NonZero;
  Edges edges = Edges::Smooth;
  // Whether it overlaps itself within many pixels, which takes a closer look.
  bool is_tangled = false;
};

struct Box {
  // The edges, in subpixels.
  Area extent;

  // The part of `rect`, which holds no NaN, that lies in `window`.
  static Box of(const geometry::Rect& rect, const Area& window) {
    const geometry::Rect part = rect.intersect(window.rect());
    if (part.is_empty()) return {};
    return {{to_subpixels(part.x0), to_subpixels(part.y0), to_subpixels(part.x1),
             to_subpixels(part.y1)}};
  }

  Area touched_pixels() const { return extent.is_empty() ? Area{} : rounded(0, kSubpixels - 1); }
  Area whole_pixels() const { return rounded(kSubpixels - 1, 0); }

 private:
  Area rounded(int low_bias, int high_bias) const {
    return {(extent.x0 + low_bias) >> kSubpixelShift, (extent.y0 + low_bias) >> kSubpixelShift,
            (extent.x1 + high_bias) >> kSubpixelShift, (extent.y1 + high_bias) >> kSubpixelShift};
  }
};

using Shape = std::variant<Box, Polygon, Coverage>;

}  // namespace raster
