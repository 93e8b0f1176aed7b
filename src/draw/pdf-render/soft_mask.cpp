/*
 * Draws the group of a soft mask on a canvas of its own and turns the pixels into mask values. The
 * area is first cut to what the group can touch, and drawing happens only if the cache has no mask
 * for that part.
 */
#include "draw/pdf-render/soft_mask.h"

#include "draw/pdf-render/renderer.h"

namespace pdf_render {
namespace {

raster::Mask draw_soft_mask(const pdf_interpret::SoftMask& mask, const raster::Area& area,
                            PageCaches& caches) {
  // Black has no luminosity, so it can be left out; for an alpha mask it must be.
  raster::Pixel backdrop = to_pixel(mask.background_color().to_rgba8());
  if (backdrop == raster::kBlack) backdrop = raster::kTransparent;

  raster::Canvas canvas(area, {.background = backdrop});
  Renderer renderer(canvas, caches, Renderer::Content::SoftMask);
  // With an empty area nothing is drawn, but the mask still gets its backdrop and transfer
  // function.
  if (!area.is_empty()) mask.interpret(renderer);
  const raster::Pixmap pixels = canvas.finish_drawn_area();

  raster::Mask values = mask.mask_type() == pdf_interpret::MaskType::Alpha
                            ? raster::Mask::from_alpha(pixels, backdrop)
                            : raster::Mask::from_luminance(pixels, backdrop);
  if (const auto* table = mask.transfer_function()) values.remap(*table);
  return values;
}

}  // namespace

std::shared_ptr<const raster::Mask> rendered_mask(const pdf_interpret::SoftMask& mask,
                                                  const raster::Area& area, PageCaches& caches) {
  const raster::Area part = area.touched_by(mask.group_bounds().inflated(1, 1));
  // The key uses the part, not the area asked for, so different areas that are cut to the same
  // part share one mask.
  const auto key = support::hash_values(mask.cache_key(), part.x0, part.y0, part.x1, part.y1);
  if (const auto* known = caches.masks.find(key)) return *known;
  auto values = std::make_shared<const raster::Mask>(draw_soft_mask(mask, part, caches));
  return caches.masks.insert(key, values, kCacheEntryBytes + values->inside.area().size());
}

}  // namespace pdf_render
