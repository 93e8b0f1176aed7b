#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/geometry/affine.h"
#include "base/geometry/point.h"
#include "base/geometry/rect.h"
#include "base/support/enum_table.h"

namespace geometry {

enum class Verb : uint8_t { MoveTo, LineTo, QuadTo, CurveTo, Close };

constexpr size_t point_count(Verb verb) {
  constexpr support::EnumTable<Verb, size_t> kCounts = {{{Verb::MoveTo, 1},
                                                         {Verb::LineTo, 1},
                                                         {Verb::QuadTo, 2},
                                                         {Verb::CurveTo, 3},
                                                         {Verb::Close, 0}}};
  return kCounts[verb];
}

// A Bézier path, stored as it was built: nothing checks that it starts with a move.
class Path {
 public:
  // Closed, from (x0, y0) by way of (x1, y0).
  static Path from_rect(const Rect& rect);

  void move_to(Point p) { add(Verb::MoveTo, p); }
  void line_to(Point p) { add(Verb::LineTo, p); }
  void quad_to(Point control, Point end) { add(Verb::QuadTo, control, end); }
  void curve_to(Point first, Point second, Point end) { add(Verb::CurveTo, first, second, end); }
  void close() { add(Verb::Close); }
  // Takes back the last element if it is a move.
  void drop_last_move() {
    if (empty() || verbs_.back() != Verb::MoveTo) return;
    verbs_.pop_back();
    points_.pop_back();
  }
  void add_rect(const Rect& rect);
  void append(const Path& other, const Affine& transform = {});

  // Keeps the memory, so a path can be reused without allocating.
  void clear() {
    verbs_.clear();
    points_.clear();
  }

  bool empty() const { return verbs_.empty(); }
  std::span<const Verb> verbs() const { return verbs_; }
  // The control and end points of all verbs, in order.
  std::span<const Point> points() const { return points_; }

  // Calls `visit(verb, its points)` for each element.
  template <typename Visit>
  void for_each(Visit&& visit) const {
    const Point* next = points_.data();
    for (const Verb verb : verbs_) {
      visit(verb, std::span(next, point_count(verb)));
      next += point_count(verb);
    }
  }

  void transform(const Affine& transform);
  Path transformed(const Affine& transform) const;

  // Holds all points, controls included: cheap, and never smaller than `bounds`. Both are all zero
  // for an empty path.
  Rect control_bounds(const Affine& transform = {}) const;
  Rect bounds() const;

  // The normalised rectangle that the path fills, if it is one run along four sides that follow the
  // axes exactly.
  std::optional<Rect> as_rect() const;

  friend bool operator==(const Path&, const Path&) = default;

 private:
  template <typename... Points>
  void add(Verb verb, Points... points) {
    (points_.push_back(points), ...);
    verbs_.push_back(verb);
  }

  std::vector<Verb> verbs_;
  std::vector<Point> points_;
};

}  // namespace geometry
