#pragma once

#include <vector>

#include "base/geometry/point.h"
#include "base/raster/outline/shape.h"
#include "base/support/work.h"

namespace raster {

// The pixels that the edges touch or lie between.
Area touched_pixels(std::span<const Edge> edges);

// Collects the edges of closed outlines. What lies outside a window is folded onto its border,
// which keeps the winding numbers inside it and every coordinate small.
class EdgeList {
 public:
  // Keeps the memory.
  void reset(const Area& window);

  // The next corner of the current outline, in device space.
  void add(geometry::Point corner);
  void close();

  std::span<const Edge> edges() const { return edges_; }
  Area bounds() const { return touched_pixels(edges_); }

  // As for a Polygon. Its maker has to say so.
  bool is_tangled = false;

 private:
  void add_line(geometry::Point from, geometry::Point to);
  void add_clipped(geometry::Point from, geometry::Point to);
  void add_inside(geometry::Point from, geometry::Point to);

  geometry::Rect window_;
  std::vector<Edge> edges_;
  support::WorkTally work_;
  bool is_open_ = false;
  geometry::Point first_;
  geometry::Point last_;
};

}  // namespace raster
