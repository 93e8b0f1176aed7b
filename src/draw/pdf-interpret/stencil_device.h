#pragma once

#include "base/support/functional.h"
#include "draw/pdf-interpret/device.h"

namespace pdf_interpret {

// Passes on only the shapes of what is drawn, all in one paint: for the cells of uncoloured
// patterns, and for Type 3 glyphs that set no colour. How far a shape shows, by its opacity and its
// soft mask, is part of it. It borrows the device and the paint.
class StencilDevice : public Device {
 public:
  StencilDevice(Device& inner, const Paint& paint) : inner_(inner), paint_(paint) {}
  StencilDevice(Device&, Paint&&) = delete;

  bool draws_graphics() const override { return inner_.draws_graphics(); }

  void draw_path(const geometry::Path& path, const geometry::Affine& transform, const Paint& paint,
                 const PathDrawMode& mode) override {
    with_opacity_of(paint, [&] { inner_.draw_path(path, transform, paint_, mode); });
  }
  void draw_rect(const geometry::Rect& rect, const geometry::Affine& transform, const Paint& paint,
                 const PathDrawMode& mode) override {
    with_opacity_of(paint, [&] { inner_.draw_rect(rect, transform, paint_, mode); });
  }
  void draw_glyph(const font::Glyph& glyph, const geometry::Affine& transform,
                  const geometry::Affine& glyph_transform, const Paint& paint,
                  const GlyphDrawMode& mode) override {
    with_opacity_of(paint,
                    [&] { inner_.draw_glyph(glyph, transform, glyph_transform, paint_, mode); });
  }
  // An image with colours of its own is dropped.
  void draw_image(const Image& image, const geometry::Affine& transform) override {
    if (image.stencil_paint == nullptr) return;
    with_opacity_of(*image.stencil_paint, [&] {
      inner_.draw_image({image.object, &paint_}, transform);
    });
  }

  void push_clip_path(const ClipPath& clip) override { inner_.push_clip_path(clip); }
  void pop_clip_path() override { inner_.pop_clip_path(); }

  void set_soft_mask(const std::optional<SoftMask>& mask) override { inner_.set_soft_mask(mask); }
  void set_blend_mode(BlendMode) override {}
  void push_transparency_group(const TransparencyGroup& group) override {
    inner_.push_transparency_group({.opacity = group.opacity, .mask = group.mask});
  }
  void pop_transparency_group() override { inner_.pop_transparency_group(); }

 protected:
  Device& inner() const { return inner_; }

 private:
  void with_opacity_of(const Paint& replaced, support::FunctionRef<void()> draw) {
    const float opacity = alpha_of(replaced);
    if (opacity != 1) inner_.push_transparency_group({.opacity = opacity});
    draw();
    if (opacity != 1) inner_.pop_transparency_group();
  }

  Device& inner_;
  const Paint& paint_;
};

}  // namespace pdf_interpret
