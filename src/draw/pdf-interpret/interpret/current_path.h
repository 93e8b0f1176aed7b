#pragma once

#include <optional>

#include "base/geometry/path.h"
#include "base/support/work.h"
#include "draw/pdf-interpret/draw_mode.h"

namespace pdf_interpret {

// The path that the content is building, in user space (ISO 32000-1, 8.5.2). Segments that come
// before the first move or rectangle are dropped, and so is a move right before another or before a
// rectangle.
class CurrentPath {
 public:
  using Point = geometry::Point;

  const geometry::Path& path() const { return path_; }
  Point current_point() const { return current_point_; }

  void move_to(Point point) {
    path_.drop_last_move();
    path_.move_to(point);
    pay_for_length();
    current_point_ = subpath_start_ = point;
  }

  void line_to(Point point) {
    if (path_.empty()) return;
    path_.line_to(point);
    end_segment(point);
  }

  void curve_to(Point first, Point second, Point end) {
    if (path_.empty()) return;
    path_.curve_to(first, second, end);
    end_segment(end);
  }

  void add_rect(const geometry::Rect& rect) {
    path_.drop_last_move();
    path_.add_rect(rect);
    subpath_start_ = {rect.x0, rect.y0};
    end_segment(subpath_start_);
  }

  void close() {
    if (!has_segment_ || path_.verbs().back() == geometry::Verb::Close) return;
    path_.close();
    current_point_ = subpath_start_;
  }

  // Leaves `pending_clip` alone.
  void clear() {
    path_.clear();
    has_segment_ = false;
  }

  // Set by W and W*: the path becomes a clip when it ends.
  std::optional<FillRule> pending_clip;

 private:
  // Each path takes the memory of the one before it.
  void pay_for_length() {
    if (path_.points().size() <= paid_points_) return;
    support::spend_memory(2 * paid_points_ * sizeof(Point));
    paid_points_ *= 2;
  }

  void end_segment(Point end) {
    pay_for_length();
    current_point_ = end;
    has_segment_ = true;
  }

  geometry::Path path_;
  size_t paid_points_ = 1024;
  Point subpath_start_;
  Point current_point_;
  bool has_segment_ = false;
};

}  // namespace pdf_interpret
