#pragma once

#include <memory>
#include <optional>

#include "base/raster/canvas.h"
#include "base/support/functional.h"
#include "base/support/hash.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-render/page_caches.h"

namespace pdf_render {

inline raster::Pixel to_pixel(pdf_interpret::Rgba8 color) {
  return raster::premultiply(color.r, color.g, color.b, color.a);
}

// The device that draws onto a canvas. It borrows the canvas and the caches.
class Renderer final : public pdf_interpret::Device {
 public:
  // Strokes in the cell of a pattern may be thinner than a pixel, and the images of a soft mask
  // stay smooth.
  enum class Content { Page, PatternCell, SoftMask };

  Renderer(raster::Canvas& canvas, PageCaches& caches, Content content = Content::Page)
      : canvas_(canvas), caches_(caches), content_(content) {}

  void draw_path(const geometry::Path& path, const geometry::Affine& transform,
                 const pdf_interpret::Paint& paint,
                 const pdf_interpret::PathDrawMode& mode) override;
  void draw_rect(const geometry::Rect& rect, const geometry::Affine& transform,
                 const pdf_interpret::Paint& paint,
                 const pdf_interpret::PathDrawMode& mode) override;
  void draw_glyph(const pdf_interpret::font::Glyph& glyph, const geometry::Affine& transform,
                  const geometry::Affine& glyph_transform, const pdf_interpret::Paint& paint,
                  const pdf_interpret::GlyphDrawMode& mode) override;
  void draw_image(const pdf_interpret::Image& image, const geometry::Affine& transform) override;

  void push_clip_path(const pdf_interpret::ClipPath& clip) override;
  void pop_clip_path() override { canvas_.pop_clip(); }

  void set_soft_mask(const std::optional<pdf_interpret::SoftMask>& mask) override;
  void set_blend_mode(raster::BlendMode mode) override { blend_mode_ = mode; }

  void push_transparency_group(const pdf_interpret::TransparencyGroup& group) override;
  void pop_transparency_group() override { canvas_.pop_layer(); }

 private:
  // Calls `draw` with the rasteriser's form of `paint`, under the blend mode. `bounds`, which gives
  // a box around the shape in device space, is called only for a pattern.
  void with_paint(const pdf_interpret::Paint& paint, support::FunctionRef<geometry::Rect()> bounds,
                  support::FunctionRef<void(const raster::Paint&)> draw);
  void with_blend_mode(support::FunctionRef<void()> draw);

  void fill_path(const geometry::Path& path, const geometry::Affine& transform,
                 const pdf_interpret::Paint& paint, raster::FillRule rule);
  // `thinnest` is in pixels.
  void stroke_path(const geometry::Path& path, const geometry::Affine& transform,
                   const pdf_interpret::Paint& paint, raster::Stroke style, double thinnest);
  // False if the glyph has to be drawn from its outline or procedure.
  bool fill_cached_glyph(const pdf_interpret::font::Glyph& glyph, const geometry::Affine& to_device,
                         const pdf_interpret::Paint& paint);
  std::optional<raster::Coverage> rasterise_shape_glyph(const pdf_interpret::font::Glyph& glyph,
                                                        const geometry::Affine& transform);

  raster::Canvas& canvas_;
  PageCaches& caches_;
  const Content content_;
  bool in_type3_glyph_ = false;
  raster::BlendMode blend_mode_ = raster::BlendMode::Normal;
  // Of the soft mask that the canvas has.
  std::optional<support::Hash128> mask_key_;
};

}  // namespace pdf_render
