/*
 * Turns outlines, given corner by corner, into subpixel edges that stay within the window. Each
 * corner after the first adds a line from the one before, and close adds the line back to the
 * first. Lines that leave the window go through add_clipped, which hands up to three pieces to
 * add_inside, where they are rounded and stored.
 */
#include "base/raster/outline/edge_list.h"

#include <climits>

namespace raster {

using geometry::Point;

void EdgeList::reset(const Area& window) {
  window_ = window.rect();
  edges_.clear();
  is_open_ = false;
  is_tangled = false;
}

void EdgeList::add(Point corner) {
  constexpr uint64_t kWorkPerCorner = 20;
  work_.add(kWorkPerCorner);
  if (!corner.is_finite()) return;
  if (is_open_) {
    add_line(last_, corner);
  } else {
    first_ = corner;
    is_open_ = true;
  }
  last_ = corner;
}

void EdgeList::close() {
  // A second close in a row adds nothing.
  if (std::exchange(is_open_, false)) add_line(last_, first_);
}

Area touched_pixels(std::span<const Edge> edges) {
  Area extent{INT_MAX, INT_MAX, INT_MIN, INT_MIN};
  for (const Edge& edge : edges) {
    extent = {std::min({extent.x0, edge.x0, edge.x1}), std::min({extent.y0, edge.y0, edge.y1}),
              std::max({extent.x1, edge.x0, edge.x1}), std::max({extent.y1, edge.y0, edge.y1})};
  }
  return Box{extent}.touched_pixels();
}

void EdgeList::add_line(Point from, Point to) {
  if (window_.contains(from) && window_.contains(to)) {
    add_inside(from, to);
  } else {
    add_clipped(from, to);
  }
}

void EdgeList::add_clipped(Point from, Point to) {
  const double y0 = std::clamp(from.y, window_.y0, window_.y1);
  const double y1 = std::clamp(to.y, window_.y0, window_.y1);
  // A line wholly above or below the window crosses none of its rows, so it cannot affect the
  // winding there.
  if (y0 == y1) return;
  const auto x_at = [&](double y) {
    // Gives the end point exactly, without the rounding of the division.
    return y == to.y ? to.x : from.x + (to.x - from.x) * ((y - from.y) / (to.y - from.y));
  };
  const double x0 = x_at(y0);
  const double x1 = x_at(y1);
  if (!std::isfinite(x1 - x0)) return;

  // Along the border up to where the line enters the window, across it, and along the border again.
  const double entry_x = std::clamp(x0, window_.x0, window_.x1);
  const double exit_x = std::clamp(x1, window_.x0, window_.x1);
  // A line wholly to one side still counts for the winding, so it becomes a vertical edge on that
  // border.
  if (entry_x == exit_x) return add_inside({entry_x, y0}, {entry_x, y1});
  const auto y_at = [&](double x) { return std::lerp(y0, y1, (x - x0) / (x1 - x0)); };
  // In a window from 0 to 100, a line from (-50, 0) to (50, 100) enters at (0, 50). It becomes (0,
  // 0) to (0, 50), then (0, 50) to (50, 100); the third piece has no height and is dropped.
  const Point entry{entry_x, y_at(entry_x)};
  const Point exit{exit_x, y_at(exit_x)};
  add_inside({entry_x, y0}, entry);
  add_inside(entry, exit);
  add_inside(exit, {exit_x, y1});
}

void EdgeList::add_inside(Point from, Point to) {
  const Edge edge{to_subpixels(from.x), to_subpixels(from.y), to_subpixels(to.x),
                  to_subpixels(to.y)};
  if (edge.y0 == edge.y1) return;
  support::spend_on_growth(edges_);
  edges_.push_back(edge);
}

}  // namespace raster
