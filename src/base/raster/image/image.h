#pragma once

#include <memory>
#include <optional>

#include "base/geometry/affine.h"
#include "base/raster/image/plane.h"
#include "base/raster/paint.h"
#include "base/raster/style.h"

namespace raster {

class Canvas;

// Samples in the format in which they were decoded.
struct Image {
  Plane color;
  // What 0 and 255 stand for in a colour plane with one channel.
  Pixel low = kBlack;
  Pixel high = kWhite;
  // One channel, not premultiplied. It may have another size, but covers the same area.
  std::optional<Plane> alpha;
  // Keeps the samples alive.
  std::shared_ptr<const void> owner;
};

// `placement` maps the unit square, with the first sample at its origin, to the canvas. Reducing
// averages the samples under each pixel, and enlarging interpolates linearly or, for large samples
// of a plane that is not smooth, shows each as a box; only those that show are read. With hard
// edges, a reduced image that follows the axes is stretched to whole pixels.
void draw_image(Canvas& canvas, const Image& image, const geometry::Affine& placement, Edges edges);

// The same for an image that is only a shape: `paint` shows as far as the samples are 255.
void draw_stencil(Canvas& canvas, const Plane& shape, std::shared_ptr<const void> owner,
                  const Paint& paint, const geometry::Affine& placement, Edges edges);

}  // namespace raster
