/*
 * Plain vector arithmetic by value for the other geometry types, with no checks on the way:
 * infinities and NaN pass through until is_finite is asked.
 */
#pragma once

#include <cmath>

namespace geometry {

// A position, or the difference of two.
struct Point {
  double x = 0;
  double y = 0;

  // Exact, without tolerance.
  friend constexpr bool operator==(Point, Point) = default;
  friend constexpr Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
  friend constexpr Point operator-(Point p) { return {-p.x, -p.y}; }
  friend constexpr Point operator*(Point p, double factor) { return {p.x * factor, p.y * factor}; }
  friend constexpr Point operator*(double factor, Point p) { return p * factor; }

  double length() const { return std::sqrt(x * x + y * y); }
  bool is_finite() const { return std::isfinite(x) && std::isfinite(y); }
};

constexpr double dot(Point a, Point b) { return a.x * b.x + a.y * b.y; }
// Positive if b lies from a toward the y axis: (1, 0) and (0, 1) give 1.
constexpr double cross(Point a, Point b) { return a.x * b.y - a.y * b.x; }
// A `t` outside 0 to 1 extends the line.
constexpr Point lerp(Point from, Point to, double t) { return from + (to - from) * t; }

}  // namespace geometry
