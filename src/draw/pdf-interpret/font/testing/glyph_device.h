#pragma once

#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/font/glyph.h"
#include "draw/pdf-interpret/interpret/page.h"
#include "model/pdf-syntax/pdf.h"

namespace pdf_interpret::font {

// Ignores all but glyphs, which are left to the derived class.
class GlyphDevice : public Device {
 public:
  // Device space is the page's user space.
  void run(const pdf_syntax::Page& page, const InterpreterSettings& settings = {}) {
    Context context({}, {0, 0, 200, 200}, page.xref(), settings);
    interpret_page(page, context, *this);
  }

  void draw_path(const geometry::Path&, const geometry::Affine&, const Paint&,
                 const PathDrawMode&) override {}
  void draw_image(const Image&, const geometry::Affine&) override {}
  void push_clip_path(const ClipPath&) override {}
  void pop_clip_path() override {}
  void set_soft_mask(const std::optional<SoftMask>&) override {}
  void set_blend_mode(BlendMode) override {}
  void push_transparency_group(const TransparencyGroup&) override {}
  void pop_transparency_group() override {}
};

}  // namespace pdf_interpret::font
