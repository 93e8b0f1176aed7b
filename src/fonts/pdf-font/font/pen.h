#pragma once

#include <span>

#include "fonts/pdf-font/font/outline.h"

namespace pdf_font::font {

enum class Axis : bool { Horizontal, Vertical };

constexpr Axis across(Axis axis) {
  return axis == Axis::Horizontal ? Axis::Vertical : Axis::Horizontal;
}

// Turns the relative operands of charstrings into the absolute calls of an OutlineBuilder.
template <typename Number, typename Sink = OutlineBuilder>
class Pen {
 public:
  struct Point {
    Number x = 0;
    Number y = 0;

    friend Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
  };
  using Operands = std::span<const Number>;

  explicit Pen(Sink& sink) : sink_(sink) {}

  static Point along(Axis axis, Number distance) {
    return axis == Axis::Horizontal ? Point{distance, 0} : Point{0, distance};
  }

  Point position() const { return position_; }
  // Draws nothing and starts no contour.
  void set_position(Point position) { position_ = position; }

  void move_by(Point delta) {
    position_ = position_ + delta;
    sink_.move_to(position_.x, position_.y);
  }
  void line_by(Point delta) {
    position_ = position_ + delta;
    sink_.line_to(position_.x, position_.y);
  }
  void curve_to(Point first, Point second, Point end) {
    position_ = end;
    sink_.curve_to(first.x, first.y, second.x, second.y, end.x, end.y);
  }
  // Each delta counts from the point before it.
  void curve_by(Point a, Point b, Point c) {
    const Point first = position_ + a;
    const Point second = first + b;
    curve_to(first, second, second + c);
  }
  void close() { sink_.close(); }

  // Two operands to a line and six to a curve; an incomplete last group is left out.
  void lines(Operands d) {
    for (; d.size() >= 2; d = d.subspan(2)) line_by({d[0], d[1]});
  }
  void curves(Operands d) {
    for (; d.size() >= 6; d = d.subspan(6)) curve_by({d[0], d[1]}, {d[2], d[3]}, {d[4], d[5]});
  }

  // hlineto and vlineto.
  void alternating_lines(Axis axis, Operands distances) {
    for (const Number distance : distances) {
      line_by(along(axis, distance));
      axis = across(axis);
    }
  }

  // hvcurveto and vhcurveto: each curve starts along one axis and ends along the other, from which
  // a fifth operand turns the last one away.
  Result<> alternating_curves(Axis axis, Operands d) {
    do {
      if (d.size() < 4) return fail(OutlineError::BadOperandCount);
      const size_t count = d.size() == 5 ? 5 : 4;
      const Number turn = count == 5 ? d[4] : 0;
      curve_by(along(axis, d[0]), {d[1], d[2]},
               axis == Axis::Horizontal ? Point{turn, d[3]} : Point{d[3], turn});
      axis = across(axis);
      d = d.subspan(count);
    } while (!d.empty());
    return {};
  }

 private:
  Sink& sink_;
  Point position_;
};

}  // namespace pdf_font::font
