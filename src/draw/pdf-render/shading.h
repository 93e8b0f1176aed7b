#pragma once

#include "base/raster/area.h"
#include "base/raster/paint.h"
#include "draw/pdf-interpret/pattern/pattern.h"

namespace pdf_render {

// The shading for the pixels of `area`, evaluated at the centres of those that get painted.
raster::Paint shading_paint(const pdf_interpret::ShadingPattern& pattern, const raster::Area& area);

}  // namespace pdf_render
