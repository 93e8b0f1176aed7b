/*
 * Builds, transforms and measures paths held as two lists, the verbs and the points they use up in
 * turn, so whatever adds an element must extend both to match. Quadratic curves are raised to
 * cubics for measuring, so one solver serves both.
 */
#include "base/geometry/path.h"

#include <array>

namespace geometry {
namespace {

using Cubic = std::array<Point, 4>;

// De Casteljau's scheme: repeated interpolation between neighbours.
Point point_at(const Cubic& p, double t) {
  const Point middle = lerp(p[1], p[2], t);
  return lerp(lerp(lerp(p[0], p[1], t), middle, t), lerp(middle, lerp(p[2], p[3], t), t), t);
}

// Widens `bounds` to the points where the curve turns back along either axis.
void include_extrema(Rect& bounds, const Cubic& p) {
  for (const auto axis : {&Point::x, &Point::y}) {
    // The derivative is a t² + b t + c, up to a factor.
    const double a = (p[3] - p[0] + 3 * (p[1] - p[2])).*axis;
    const double b = 2 * ((p[0] - 2 * p[1] + p[2]).*axis);
    const double c = (p[1] - p[0]).*axis;
    // Giving the root the sign of b avoids cancellation, and c / q still works if a is 0. Heights
    // 0, 4, 4, 0 give a = 0, b = -8, c = 4, so q = 8 and t = 1/2.
    const double q = -(b + std::copysign(std::sqrt(b * b - 4 * a * c), b)) / 2;
    // A root that does not exist comes out infinite or NaN.
    for (const double t : {q / a, c / q}) {
      // NaN fails both comparisons. The ends are left to the caller.
      if (t > 0 && t < 1) bounds = bounds.unite(point_at(p, t));
    }
  }
}

}  // namespace

Path Path::from_rect(const Rect& rect) {
  Path path;
  path.add_rect(rect);
  return path;
}

void Path::add_rect(const Rect& r) {
  points_.insert(points_.end(), {{r.x0, r.y0}, {r.x1, r.y0}, {r.x1, r.y1}, {r.x0, r.y1}});
  verbs_.insert(verbs_.end(),
                {Verb::MoveTo, Verb::LineTo, Verb::LineTo, Verb::LineTo, Verb::Close});
}

void Path::append(const Path& other, const Affine& transform) {
  for (const Point p : other.points_) points_.push_back(transform * p);
  verbs_.insert(verbs_.end(), other.verbs_.begin(), other.verbs_.end());
}

void Path::transform(const Affine& transform) {
  for (Point& p : points_) p = transform * p;
}

Path Path::transformed(const Affine& transform) const {
  Path copy = *this;
  copy.transform(transform);
  return copy;
}

Rect Path::control_bounds(const Affine& transform) const {
  if (points_.empty()) return {};
  // Starting from an all-zero Rect would draw the origin into the bounds.
  Rect bounds = Rect::spanning(transform * points_[0], transform * points_[0]);
  for (const Point p : points_) bounds = bounds.unite(transform * p);
  return bounds;
}

Rect Path::bounds() const {
  if (points_.empty()) return {};
  Point start = points_[0];
  Point current = start;
  Rect bounds = Rect::spanning(start, start);
  for_each([&](Verb verb, std::span<const Point> p) {
    if (verb == Verb::MoveTo) start = p[0];
    if (verb == Verb::CurveTo) include_extrema(bounds, {current, p[0], p[1], p[2]});
    if (verb == Verb::QuadTo) {
      // The equal cubic has its controls two thirds of the way from each end to the single
      // control.
      include_extrema(bounds,
                      {current, lerp(current, p[0], 2.0 / 3), lerp(p[1], p[0], 2.0 / 3), p[1]});
    }
    // Close has no points, so `back()` must not be reached for it.
    current = verb == Verb::Close ? start : p.back();
    bounds = bounds.unite(current);
  });
  return bounds;
}

std::optional<Rect> Path::as_rect() const {
  constexpr Verb kSides[] = {Verb::MoveTo, Verb::LineTo, Verb::LineTo, Verb::LineTo, Verb::LineTo};
  const size_t corners = points_.size();
  // A fifth point must return exactly to the first.
  if (corners != 4 && (corners != 5 || points_[4] != points_[0])) return std::nullopt;
  const auto open = verbs().first(verbs_.size() - (verbs_.back() == Verb::Close ? 1 : 0));
  if (!std::ranges::equal(open, std::span(kSides, corners))) return std::nullopt;
  const Point a = points_[0];
  const Point c = points_[2];
  // With a and c opposite, the other corners may come in either order, so both directions of
  // travel pass.
  const std::pair others{Point{a.x, c.y}, Point{c.x, a.y}};
  if (others != std::pair{points_[1], points_[3]} && others != std::pair{points_[3], points_[1]}) {
    return std::nullopt;
  }
  return Rect::spanning(a, c);
}

}  // namespace geometry
