#pragma once

#include "base/raster/pixmap.h"
#include "base/raster/style.h"

namespace raster {

// Composites all of `source` onto `backdrop`, whose area holds it.
void blend(const Pixmap& source, const Pixmap& backdrop, BlendMode mode);

}  // namespace raster
