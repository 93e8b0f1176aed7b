#pragma once

#include "base/raster/area.h"
#include "base/raster/image/image.h"

namespace raster {

// The image for the pixels of `area`, under a transform from its samples that only scales, mirrors
// and moves. Its alpha plane, if any, has the size of its colours. Beyond its edges they continue.
std::shared_ptr<const Shader> resample(const Image& image, const geometry::Affine& to_device,
                                       const Area& area);

}  // namespace raster
