#pragma once

#include "draw/pdf-interpret/device.h"

namespace pdf_interpret {

// Passes on only the shapes of what is drawn, all in one paint: for the cells of uncoloured
// patterns, and for Type 3 glyphs that set no colour. It borrows the device and the paint.
class StencilDevice : public Device {
 public:
  StencilDevice(Device& inner, const Paint& paint) : inner_(inner), paint_(paint) {}
  StencilDevice(Device&, Paint&&) = delete;

  bool draws_graphics() const override { return inner_.draws_graphics(); }

  void draw_path(const geometry::Path& path, const geometry::Affine& transform, const Paint&,
                 const PathDrawMode& mode) override {
    inner_.draw_path(path, transform, paint_, mode);
  }
  void draw_rect(const geometry::Rect& rect, const geometry::Affine& transform, const Paint&,
                 const PathDrawMode& mode) override {
    inner_.draw_rect(rect, transform, paint_, mode);
  }
  void draw_glyph(const font::Glyph& glyph, const geometry::Affine& transform,
                  const geometry::Affine& glyph_transform, const Paint&,
                  const GlyphDrawMode& mode) override {
    inner_.draw_glyph(glyph, transform, glyph_transform, paint_, mode);
  }
  // An image with colours of its own is dropped.
  void draw_image(const Image& image, const geometry::Affine& transform) override {
    if (image.stencil_paint != nullptr) inner_.draw_image({image.object, &paint_}, transform);
  }

  void push_clip_path(const ClipPath& clip) override { inner_.push_clip_path(clip); }
  void pop_clip_path() override { inner_.pop_clip_path(); }

  void set_soft_mask(const std::optional<SoftMask>&) override {}
  void set_blend_mode(BlendMode) override {}
  void push_transparency_group(const TransparencyGroup&) override {}
  void pop_transparency_group() override {}

 protected:
  Device& inner() const { return inner_; }

 private:
  Device& inner_;
  const Paint& paint_;
};

}  // namespace pdf_interpret
