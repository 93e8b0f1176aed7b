#pragma once

#include <optional>

#include "base/geometry/point.h"
#include "base/geometry/rect.h"

namespace geometry {

// The matrix [a b c d e f] of PDF: (x, y) goes to (a x + c y + e, b x + d y + f).
//
// Products compose like functions: `outer * inner` applies `inner` first. The operator `cm` is thus
// `ctm = ctm * operand`, which ISO 32000 writes the other way round, with row vectors.
struct Affine {
  double a = 1;
  double b = 0;
  double c = 0;
  double d = 1;
  double e = 0;
  double f = 0;

  static constexpr Affine translate(double x, double y) { return {1, 0, 0, 1, x, y}; }
  static constexpr Affine scale(double x, double y) { return {x, 0, 0, y, 0, 0}; }
  static constexpr Affine scale(double factor) { return scale(factor, factor); }
  // From the x axis toward the y axis.
  static Affine rotate(double radians) {
    const double sine = std::sin(radians);
    const double cosine = std::cos(radians);
    return {cosine, sine, -sine, cosine, 0, 0};
  }

  friend constexpr bool operator==(const Affine&, const Affine&) = default;

  friend constexpr Point operator*(const Affine& m, Point p) {
    return {m.a * p.x + m.c * p.y + m.e, m.b * p.x + m.d * p.y + m.f};
  }
  friend constexpr Affine operator*(const Affine& outer, const Affine& inner) {
    const Point x = outer.map_vector({inner.a, inner.b});
    const Point y = outer.map_vector({inner.c, inner.d});
    const Point origin = outer * inner.translation();
    return {x.x, x.y, y.x, y.y, origin.x, origin.y};
  }

  constexpr Point translation() const { return {e, f}; }
  // A direction or distance, which the translation does not move.
  constexpr Point map_vector(Point v) const { return {a * v.x + c * v.y, b * v.x + d * v.y}; }
  // The bounding box of the rectangle's image.
  constexpr Rect map_bounds(const Rect& r) const {
    const Affine& m = *this;
    return Rect::spanning(m * Point{r.x0, r.y0}, m * Point{r.x1, r.y1})
        .unite(Rect::spanning(m * Point{r.x0, r.y1}, m * Point{r.x1, r.y0}));
  }

  // The lengths that the two unit vectors get.
  double x_scale() const { return Point{a, b}.length(); }
  double y_scale() const { return Point{c, d}.length(); }
  double max_scale() const { return std::sqrt(std::max(a * a + b * b, c * c + d * d)); }

  // Whether rectangles along the axes stay so.
  constexpr bool keeps_axes() const { return (b == 0 && c == 0) || (a == 0 && d == 0); }

  constexpr double determinant() const { return a * d - b * c; }
  bool is_finite() const { return Rect{a, b, c, d}.is_finite() && translation().is_finite(); }

  // Nothing for a singular matrix, or if the result is not finite.
  std::optional<Affine> inverse() const {
    const double k = 1 / determinant();
    const Affine inverse{d * k, -b * k, -c * k, a * k, (c * f - d * e) * k, (b * e - a * f) * k};
    if (k == 0 || !inverse.is_finite()) return std::nullopt;
    return inverse;
  }
};

}  // namespace geometry
