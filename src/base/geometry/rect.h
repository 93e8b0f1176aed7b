#pragma once

#include <algorithm>

#include "base/geometry/point.h"

namespace geometry {

// An axis-aligned rectangle. Operations on two rectangles expect x0 <= x1 and y0 <= y1.
struct Rect {
  double x0 = 0;
  double y0 = 0;
  double x1 = 0;
  double y1 = 0;

  // The rectangle with these opposite corners.
  static constexpr Rect spanning(Point a, Point b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
  }

  friend constexpr bool operator==(const Rect&, const Rect&) = default;

  constexpr double width() const { return x1 - x0; }
  constexpr double height() const { return y1 - y0; }
  constexpr Point center() const { return {(x0 + x1) / 2, (y0 + y1) / 2}; }
  // Also true when a coordinate is NaN.
  constexpr bool is_empty() const { return !(x0 < x1 && y0 < y1); }
  bool is_finite() const { return Point{x0, y0}.is_finite() && Point{x1, y1}.is_finite(); }

  constexpr Rect normalized() const { return spanning({x0, y0}, {x1, y1}); }
  constexpr Rect inflated(double dx, double dy) const {
    return {x0 - dx, y0 - dy, x1 + dx, y1 + dy};
  }
  // The smallest rectangle with whole coordinates that holds this one.
  Rect rounded_out() const {
    return {std::floor(x0), std::floor(y0), std::ceil(x1), std::ceil(y1)};
  }

  // Disjoint rectangles give an empty one, never one of negative size.
  constexpr Rect intersect(const Rect& other) const {
    const double left = std::max(x0, other.x0);
    const double low = std::max(y0, other.y0);
    return {left, low, std::max(left, std::min(x1, other.x1)),
            std::max(low, std::min(y1, other.y1))};
  }
  constexpr Rect unite(const Rect& other) const {
    return {std::min(x0, other.x0), std::min(y0, other.y0), std::max(x1, other.x1),
            std::max(y1, other.y1)};
  }
  constexpr Rect unite(Point p) const { return unite({p.x, p.y, p.x, p.y}); }

  // The edges count as inside.
  constexpr bool contains(Point p) const {
    return p.x >= x0 && p.x <= x1 && p.y >= y0 && p.y <= y1;
  }
  constexpr bool contains(const Rect& other) const {
    return other.x0 >= x0 && other.x1 <= x1 && other.y0 >= y0 && other.y1 <= y1;
  }
  // Merely touching is no overlap.
  constexpr bool overlaps(const Rect& other) const {
    return x0 < other.x1 && other.x0 < x1 && y0 < other.y1 && other.y0 < y1;
  }
};

}  // namespace geometry
