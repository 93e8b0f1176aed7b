/*
 * Carries out the interpreter's drawing calls on a canvas. Shapes, strokes, glyphs and stencils
 * pass through with_paint, which turns a colour or pattern into a source for the canvas and adds a
 * layer if the blend mode needs one. Filled glyphs are tried in the glyph cache first, and
 * otherwise drawn from their outline or Type 3 content. The blend mode, the key of the current
 * soft mask and the flag for being inside a Type 3 glyph persist between calls. Layers and clips
 * pushed on the canvas have to be popped in reverse order.
 */
#include "draw/pdf-render/renderer.h"

#include "base/raster/image/image.h"
#include "draw/pdf-interpret/stencil_device.h"
#include "draw/pdf-interpret/x_object/image.h"
#include "draw/pdf-render/glyph_cache.h"
#include "draw/pdf-render/shading.h"
#include "draw/pdf-render/soft_mask.h"
#include "draw/pdf-render/tiling.h"

namespace pdf_render {
namespace {

using geometry::Affine;
using geometry::Path;
using geometry::Rect;
using pdf_interpret::Paint;
using pdf_interpret::font::Glyph;

// In pixels.
constexpr double kThinnestLine = 1;
constexpr double kThinnestGlyphLine = 0.25;
constexpr double kThinnestCellLine = 0.01;

raster::Plane borrow(const pdf_interpret::ImagePlane& plane, Renderer::Content content) {
  raster::Plane samples = plane.borrow();
  // A soft mask forces smoothing on; other content keeps what the plane asks for.
  samples.is_smooth |= content == Renderer::Content::SoftMask;
  return samples;
}

// Passes on the fills and stencils of a shape glyph, which look the same wherever it is shown.
// Strokes and text do not: they inherit their pen and their paint from the content showing it. Soft
// masks would have to be drawn in the place of the glyph.
class FixedShapeDevice final : public pdf_interpret::StencilDevice {
 public:
  using StencilDevice::StencilDevice;

  bool is_complete() const { return is_complete_; }

  void draw_path(const Path& path, const Affine& transform, const Paint& paint,
                 const pdf_interpret::PathDrawMode& mode) override {
    if (accepts(mode)) StencilDevice::draw_path(path, transform, paint, mode);
  }
  void draw_rect(const Rect& rect, const Affine& transform, const Paint& paint,
                 const pdf_interpret::PathDrawMode& mode) override {
    if (accepts(mode)) StencilDevice::draw_rect(rect, transform, paint, mode);
  }
  // Text is dropped, not forwarded, which also keeps the inner renderer from entering the glyph
  // cache while that cache waits for this result.
  void draw_glyph(const Glyph&, const Affine&, const Affine&, const Paint&,
                  const pdf_interpret::GlyphDrawMode&) override {
    is_complete_ = false;
  }
  void set_soft_mask(const std::optional<pdf_interpret::SoftMask>& mask) override {
    if (mask) is_complete_ = false;
  }
  // The call to set_soft_mask only records that a mask was present. The group passed on has just
  // its opacity, with the other fields at their defaults.
  void push_transparency_group(const pdf_interpret::TransparencyGroup& group) override {
    set_soft_mask(group.mask);
    StencilDevice::push_transparency_group({.opacity = group.opacity});
  }

 private:
  // Once something has been refused, later fills are refused too: the caller throws an incomplete
  // result away, so drawing more would be wasted.
  bool accepts(const pdf_interpret::PathDrawMode& mode) {
    if (std::holds_alternative<raster::Stroke>(mode)) is_complete_ = false;
    return is_complete_;
  }

  bool is_complete_ = true;
};

}  // namespace

// Normal blending draws straight onto the canvas. Any other mode collects the drawing in a layer,
// which is blended as a whole when popped.
void Renderer::with_blend_mode(support::FunctionRef<void()> draw) {
  if (blend_mode_ == raster::BlendMode::Normal) return draw();
  canvas_.push_layer({.blend_mode = blend_mode_});
  draw();
  canvas_.pop_layer();
}

// `bounds` is in device pixels and is asked for only with a pattern. `draw` runs at most once, and
// not at all if a pattern has no visible area to cover, so callers must not rely on its side
// effects.
void Renderer::with_paint(const Paint& paint, support::FunctionRef<Rect()> bounds,
                          support::FunctionRef<void(const raster::Paint&)> draw) {
  if (const auto* color = std::get_if<pdf_interpret::Color>(&paint)) {
    return with_blend_mode([&] { draw(to_pixel(color->to_rgba8())); });
  }
  const auto& pattern = std::get<pdf_interpret::Pattern>(paint);
  const pdf_interpret::ShadingPattern* shading = pattern.as_shading();
  const std::optional<Path> clip = shading ? shading->clip_path() : std::nullopt;
  // Has to come before the visible area is read, so that the shader is made only for what the clip
  // leaves.
  if (clip) canvas_.push_clip(*clip, raster::FillRule::NonZero);
  const raster::Area area = canvas_.visible_area().touched_by(bounds().inflated(1, 1));
  if (!area.is_empty()) {
    const raster::Paint shader =
        shading ? shading_paint(*shading, area) : tiling_paint(*pattern.as_tiling(), area, caches_);
    with_blend_mode([&] { draw(shader); });
  }
  // Outside the test for an empty area, so that the clip is popped even when nothing was drawn.
  if (clip) canvas_.pop_clip();
}

void Renderer::draw_path(const Path& path, const Affine& transform, const Paint& paint,
                         const pdf_interpret::PathDrawMode& mode) {
  if (const auto* style = std::get_if<raster::Stroke>(&mode)) {
    stroke_path(path, transform, paint, *style, kThinnestLine);
  } else {
    fill_path(path, transform, paint, std::get<raster::FillRule>(mode));
  }
}

void Renderer::draw_rect(const Rect& rect, const Affine& transform, const Paint& paint,
                         const pdf_interpret::PathDrawMode& mode) {
  if (std::holds_alternative<raster::Stroke>(mode)) {
    return draw_path(Path::from_rect(rect), transform, paint, mode);
  }
  with_paint(
      paint, [&] { return transform.map_bounds(rect); },
      [&](const raster::Paint& source) { canvas_.fill_rect(rect, transform, source); });
}

void Renderer::fill_path(const Path& path, const Affine& transform, const Paint& paint,
                         raster::FillRule rule) {
  with_paint(
      paint, [&] { return path.control_bounds(transform); },
      [&](const raster::Paint& source) { canvas_.fill_path(path, transform, rule, source); });
}

void Renderer::stroke_path(const Path& path, const Affine& transform, const Paint& paint,
                           raster::Stroke style, double thinnest) {
  // Converts between pixels and the units of the path. At a scale of 4, a thinnest line of 1 pixel
  // is 0.25 units wide.
  const double scale = transform.max_scale();
  // A width of 0 asks for the thinnest line of the device, with caps of that size.
  if (style.line_width <= 0) style.line_width = static_cast<float>(thinnest / scale);
  // Comes after the zero width is replaced, so such a line keeps the caller's thickness even in a
  // pattern cell, while the minimum for other lines there drops to 0.01 pixels.
  if (content_ == Content::PatternCell) thinnest = kThinnestCellLine;
  style.least_width = static_cast<float>(thinnest / scale);
  // A stroke extends beyond the points of its path, so the bounds grow by its reach, converted to
  // pixels. Without this a pattern would be prepared for too small an area.
  const double reach = style.reach() * scale;
  with_paint(
      paint, [&] { return path.control_bounds(transform).inflated(reach, reach); },
      [&](const raster::Paint& source) { canvas_.stroke_path(path, transform, style, source); });
}

void Renderer::draw_glyph(const Glyph& glyph, const Affine& transform,
                          const Affine& glyph_transform, const Paint& paint,
                          const pdf_interpret::GlyphDrawMode& mode) {
  if (std::holds_alternative<pdf_interpret::InvisibleGlyph>(mode)) return;
  const auto* style = std::get_if<raster::Stroke>(&mode);
  const Affine to_device = transform * glyph_transform;
  // Strokes skip the cache, whose entries hold filled shapes and know nothing of a pen.
  if (style == nullptr && fill_cached_glyph(glyph, to_device, paint)) return;

  if (glyph.is_type3()) {
    // Stays set for glyphs nested inside a filled one, and is put back below so that images after
    // the glyph get hard edges again.
    const bool was_in_glyph = std::exchange(in_type3_glyph_, in_type3_glyph_ || style == nullptr);
    if (glyph.is_shape_glyph()) {
      // The opacity and the soft mask of the text apply to it as a whole, as they do to a cached
      // one.
      canvas_.push_layer({raster::quantize(alpha_of(paint)), blend_mode_, canvas_.mask()});
      // The layer already applies the opacity, so the paint is made opaque; otherwise an alpha of
      // 0.5 would count twice and give 0.25.
      glyph.render_glyph(transform, glyph_transform, with_alpha(paint, 1), *this);
      canvas_.pop_layer();
    } else {
      with_blend_mode([&] { glyph.render_glyph(transform, glyph_transform, paint, *this); });
    }
    in_type3_glyph_ = was_in_glyph;
    return;
  }
  // A copy, since the cell of a pattern may show glyphs of its own.
  GlyphCache& glyphs = caches_.glyphs_of(glyph.identifier());
  Path outline = glyphs.outline(glyph);
  if (outline.empty()) outline = glyph.substitute();
  // Changes the copy, not the cached path. Applying the glyph's transform here and the other one
  // while drawing leaves the stroke width in the units of the surrounding content, not those of
  // the glyph.
  outline.transform(glyph_transform);
  if (style != nullptr) {
    stroke_path(outline, transform, paint, *style, kThinnestGlyphLine);
  } else {
    fill_path(outline, transform, paint, raster::FillRule::NonZero);
  }
}

// False means that nothing was drawn and the caller has to draw the glyph another way. True also
// covers a glyph that was found but lies outside the visible area.
bool Renderer::fill_cached_glyph(const Glyph& glyph, const Affine& to_device, const Paint& paint) {
  const auto rasterise = [&](const Affine& transform) {
    return rasterise_shape_glyph(glyph, transform);
  };
  GlyphCache& glyphs = caches_.glyphs_of(glyph.identifier());
  std::optional<raster::Coverage> coverage = glyphs.coverage(glyph, to_device, rasterise);
  if (!coverage) return false;
  // Moving the coverage out is sound because with_paint asks for the bounds before it draws, and
  // draws no more than once.
  with_paint(
      paint, [&] { return coverage->area().rect(); },
      [&](const raster::Paint& source) { canvas_.fill_coverage(std::move(*coverage), source); });
  return true;
}

// Draws the glyph in black on a canvas of its own and keeps the alpha as coverage, to be painted
// later in any colour. Nothing is returned for a glyph that draws nothing, depends on its
// surroundings or reaches too far; draw_glyph then renders it in place.
std::optional<raster::Coverage> Renderer::rasterise_shape_glyph(const Glyph& glyph,
                                                                const Affine& transform) {
  if (!glyph.is_shape_glyph()) return std::nullopt;
  // Only what is drawn on takes memory. The margin shows whether the glyph overreaches.
  constexpr raster::Area kRoom{-2048, -2048, 2048, 2048};
  raster::Canvas canvas(kRoom);
  Renderer renderer(canvas, caches_);
  // Gives images inside the glyph smooth edges, as when it is drawn directly.
  renderer.in_type3_glyph_ = true;
  const Paint black = pdf_interpret::Color::from_rgba({0, 0, 0, 1});
  FixedShapeDevice device(renderer, black);
  const bool is_own = glyph.render_glyph(transform, {}, black, device, kRoom.rect());
  // Other pages share the result.
  if (!is_own || !device.is_complete() || canvas.drawn_area().is_empty()) return std::nullopt;
  // A glyph that reaches to 600 pixels still fits the canvas, so its drawn area shows the excess
  // over 512 and it is refused instead of being stored cut off.
  if (!GlyphCache::kReach.contains(canvas.drawn_area())) return std::nullopt;
  return raster::Mask::from_alpha(canvas.finish_drawn_area()).inside;
}

void Renderer::draw_image(const pdf_interpret::Image& image, const Affine& transform) {
  const Affine declared = transform * Affine::scale(image.object.width(), image.object.height());
  const auto bounds = [&] { return declared.map_bounds({0, 0, 1, 1}); };
  // Tested before decoding, so an image out of view costs no decoding.
  if (canvas_.visible_area().touched_by(bounds().inflated(1, 1)).is_empty()) return;
  const auto pixels = [](double length) {
    return support::saturate_cast<uint32_t>(std::ceil(length));
  };
  // Passes the size on the device, rounded up to whole pixels, along with the request to decode.
  const auto decoded =
      image.object.decoded_object({{pixels(declared.x_scale()), pixels(declared.y_scale())}});
  if (!decoded) return;
  const auto& plane = image.stencil_paint ? decoded->alpha_data : decoded->rgb_data;
  if (!plane) return;

  // The plane may have fewer samples than the image declares, and its scale makes up for that: 250
  // samples at a scale of 4 still span 1000 declared ones. The product maps the unit square to the
  // image's place.
  const Affine placement = transform * Affine::scale(1.0 * plane->width * plane->scale_x,
                                                     1.0 * plane->height * plane->scale_y);
  // Hard edges leave no seam between images that abut, but would deform a glyph.
  const raster::Edges edges = in_type3_glyph_ ? raster::Edges::Smooth : raster::Edges::Hard;
  if (image.stencil_paint != nullptr) {
    return with_paint(*image.stencil_paint, bounds, [&](const raster::Paint& source) {
      raster::draw_stencil(canvas_, borrow(*plane, content_), decoded, source, placement, edges);
    });
  }
  // The planes only borrow their samples, so the decoded image goes along as their owner.
  raster::Image samples{.color = borrow(*plane, content_), .owner = decoded};
  // One-bit samples carry no colour themselves; each selects one of these two, premultiplied as
  // the canvas expects.
  if (plane->format == raster::SampleFormat::Bit1) {
    const auto& [zero, one] = plane->bit_colors;
    samples.low = raster::premultiply(zero[0], zero[1], zero[2]);
    samples.high = raster::premultiply(one[0], one[1], one[2]);
  }
  if (decoded->alpha_data) samples.alpha = borrow(*decoded->alpha_data, content_);
  with_blend_mode([&] { raster::draw_image(canvas_, samples, placement, edges); });
}

void Renderer::push_clip_path(const pdf_interpret::ClipPath& clip) {
  canvas_.push_clip(clip.path, clip.fill_rule);
}

void Renderer::set_soft_mask(const std::optional<pdf_interpret::SoftMask>& mask) {
  const auto key = mask ? std::optional(mask->cache_key()) : std::nullopt;
  // Setting the same mask again, or none when there is none, returns here and saves rendering it
  // once more.
  if (key == mask_key_) return;
  mask_key_ = key;
  canvas_.set_mask(mask ? rendered_mask(*mask, canvas_.area(), caches_) : nullptr);
}

// The group's mask belongs to its layer and leaves the current soft mask and its key alone.
void Renderer::push_transparency_group(const pdf_interpret::TransparencyGroup& group) {
  canvas_.push_layer({raster::quantize(group.opacity), group.blend_mode,
                      group.mask ? rendered_mask(*group.mask, canvas_.area(), caches_) : nullptr,
                      group.is_isolated});
}

}  // namespace pdf_render
