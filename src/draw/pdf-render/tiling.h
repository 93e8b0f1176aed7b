#pragma once

#include "base/raster/area.h"
#include "base/raster/paint.h"
#include "draw/pdf-interpret/pattern/pattern.h"

namespace pdf_render {

struct PageCaches;

// The pattern for the pixels of `area`. Whatever its box and steps, the work and the memory stay in
// proportion to the page.
raster::Paint tiling_paint(const pdf_interpret::TilingPattern& pattern, const raster::Area& area,
                           PageCaches& caches);

}  // namespace pdf_render
