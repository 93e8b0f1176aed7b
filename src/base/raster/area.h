#pragma once

#include <algorithm>
#include <cstddef>

#include "base/geometry/rect.h"
#include "base/support/checked.h"

namespace raster {

// The pixels with x0 <= x < x1 and y0 <= y < y1.
struct Area {
  int x0 = 0;
  int y0 = 0;
  int x1 = 0;
  int y1 = 0;

  friend constexpr bool operator==(const Area&, const Area&) = default;

  constexpr int width() const { return x1 - x0; }
  constexpr int height() const { return y1 - y0; }
  constexpr size_t size() const { return static_cast<size_t>(width()) * height(); }
  constexpr bool is_empty() const { return x0 >= x1 || y0 >= y1; }
  constexpr geometry::Rect rect() const { return {1.0 * x0, 1.0 * y0, 1.0 * x1, 1.0 * y1}; }

  constexpr Area moved(int dx, int dy) const { return {x0 + dx, y0 + dy, x1 + dx, y1 + dy}; }
  constexpr bool contains(const Area& other) const {
    return other.x0 >= x0 && other.x1 <= x1 && other.y0 >= y0 && other.y1 <= y1;
  }
  // All zero when the two share no pixel.
  constexpr Area intersect(const Area& other) const {
    const Area common{std::max(x0, other.x0), std::max(y0, other.y0), std::min(x1, other.x1),
                      std::min(y1, other.y1)};
    return common.is_empty() ? Area{} : common;
  }
  constexpr Area unite(const Area& other) const {
    if (is_empty()) return other;
    if (other.is_empty()) return *this;
    return {std::min(x0, other.x0), std::min(y0, other.y0), std::max(x1, other.x1),
            std::max(y1, other.y1)};
  }

  // The pixels of this area that `bounds` reaches into. Its coordinates may be any numbers.
  Area touched_by(const geometry::Rect& bounds) const {
    const geometry::Rect whole = bounds.rounded_out();
    using support::saturate_cast;
    return intersect({saturate_cast<int>(whole.x0), saturate_cast<int>(whole.y0),
                      saturate_cast<int>(whole.x1), saturate_cast<int>(whole.y1)});
  }
};

}  // namespace raster
