#pragma once

#include <vector>

#include "base/geometry/path.h"
#include "base/raster/outline/edge_list.h"

namespace raster {

// Turns paths into the edges of what they paint inside a window. The result holds until the next
// call, and is empty for geometry that is not finite.
class Outliner {
 public:
  const EdgeList& fill(const geometry::Path& path, const geometry::Affine& transform,
                       const Area& window);
  // To be filled by the non-zero rule.
  const EdgeList& stroke(const geometry::Path& path, const geometry::Affine& transform,
                         const Stroke& style, const Area& window);

 private:
  EdgeList edges_;
  std::vector<geometry::Point> points_;
  std::vector<geometry::Point> corners_;
};

}  // namespace raster
