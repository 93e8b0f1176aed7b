#pragma once

#include "base/geometry/affine.h"
#include "base/raster/paint.h"
#include "base/raster/pixmap.h"

namespace raster {

// What lies beyond the edges of a pixel map.
enum class Extend : uint8_t { Pad, Repeat };

// The pixels under any transform, interpolated linearly unless they are large and not smooth, as
// those of a Plane. Transparent if there are none or the transform is singular.
std::shared_ptr<const Shader> sample(Pixmap pixels, const geometry::Affine& to_device,
                                     Extend extend, uint8_t opacity = 255, bool is_smooth = true);

}  // namespace raster
