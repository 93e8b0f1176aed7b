#pragma once

#include <memory>

#include "base/raster/mask.h"
#include "draw/pdf-interpret/soft_mask.h"

namespace pdf_render {

struct PageCaches;

// The values of a soft mask for the pixels of `area`, drawn once while the caches have room.
std::shared_ptr<const raster::Mask> rendered_mask(const pdf_interpret::SoftMask& mask,
                                                  const raster::Area& area, PageCaches& caches);

}  // namespace pdf_render
