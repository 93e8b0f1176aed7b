#pragma once

#include <span>
#include <vector>

#include "base/geometry/rect.h"

namespace pdf_interpret {

// The rectangles of a path and its lines along the axes, in user space: all that is kept of it for
// a device that wants only glyphs.
class PathRulings {
 public:
  std::span<const geometry::Rect> all() const { return rulings_; }
  // Whether the path is no more than a rectangle.
  bool is_rect() const { return rulings_.size() == 1 && !has_moved_; }

  void move_to(geometry::Point point) {
    start_ = point;
    curve_to(point);
  }
  void curve_to(geometry::Point end) {
    pen_ = end;
    has_moved_ = true;
  }
  void line_to(geometry::Point point) {
    if (point.x == pen_.x || point.y == pen_.y) add(geometry::Rect::spanning(pen_, point));
    pen_ = point;
  }
  void close() {
    if (has_moved_ && pen_ != start_) line_to(start_);
  }
  void add_rect(const geometry::Rect& rect) { add(rect.normalized()); }
  void clear() {
    rulings_.clear();
    has_moved_ = false;
  }

 private:
  void add(const geometry::Rect& ruling) {
    constexpr size_t kMostRulings = 4096;
    if (rulings_.size() < kMostRulings) rulings_.push_back(ruling);
  }

  std::vector<geometry::Rect> rulings_;
  geometry::Point start_;
  geometry::Point pen_;
  bool has_moved_ = false;
};

}  // namespace pdf_interpret
