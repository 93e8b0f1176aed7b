#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/geometry/path.h"
#include "draw/pdf-interpret/draw_mode.h"
#include "draw/pdf-interpret/paint.h"
#include "draw/pdf-interpret/soft_mask.h"

namespace pdf_interpret {

namespace font {
class Glyph;
}
class ImageXObject;

struct ClipPath {
  const geometry::Path& path;  // in device space
  FillRule fill_rule;
};

struct Image {
  const ImageXObject& object;
  // What the marked samples of a stencil are painted with. Null for an image with its own colours.
  const Paint* stencil_paint = nullptr;
};

// What is composited as one.
struct TransparencyGroup {
  float opacity = 1;
  std::optional<SoftMask> mask;
  BlendMode blend_mode = BlendMode::Normal;
  // Whether the blend modes in it ignore what lies behind it.
  bool is_isolated = true;
};

// Receives the drawing of a content stream, from one thread. Arguments hold only during the call.
//
// Clips and groups are balanced, and nest within each other. The soft mask and the blend mode are
// set anew before each path, glyph and image, so setting them again must cost little.
class Device {
 public:
  Device() = default;
  Device(const Device&) = delete;
  Device& operator=(const Device&) = delete;
  virtual ~Device() = default;

  // A device that wants only glyphs says no. It is then sent no paths, clips, images or groups,
  // nothing is read for them, and a pattern paint is only a placeholder.
  virtual bool draws_graphics() const { return true; }

  // A content stream, before it runs. Sent only to a device that wants only glyphs.
  virtual void start_content(std::string_view /*content*/) {}

  // `transform` maps the path, and the pen of a stroke, to device space.
  virtual void draw_path(const geometry::Path& path, const geometry::Affine& transform,
                         const Paint& paint, const PathDrawMode& mode) = 0;
  virtual void draw_rect(const geometry::Rect& rect, const geometry::Affine& transform,
                         const Paint& paint, const PathDrawMode& mode) {
    draw_path(geometry::Path::from_rect(rect), transform, paint, mode);
  }

  // `glyph_transform` maps the glyph to user space, and `transform` that to device space. The
  // device itself runs the procedure of a Type 3 glyph.
  virtual void draw_glyph(const font::Glyph& glyph, const geometry::Affine& transform,
                          const geometry::Affine& glyph_transform, const Paint& paint,
                          const GlyphDrawMode& mode) = 0;
  // A number of a TJ array, before it moves the text.
  virtual void text_adjustment(float /*amount*/) {}
  // BT, or Tm, which starts what follows at that point in device space.
  virtual void text_placement(std::optional<geometry::Point> /*start*/) {}
  // What the glyphs up to the matching pop stand for (/ActualText, ISO 32000-1, 14.9.4). Sent only
  // to a device that wants only glyphs.
  virtual void push_actual_text(const std::string& /*text*/) {}
  virtual void pop_actual_text() {}
  // Marked content of any kind, around what belongs to it. Its properties are as they are written
  // in place, and empty if it has none there. Sent only to a device that wants only glyphs.
  virtual void push_marked_content(std::string_view /*tag*/, std::string_view /*properties*/) {}
  virtual void pop_marked_content() {}
  // Where a rectangle is painted, or a line along an axis: its bounds in device space, within the
  // rectangles that clip it. Sent only to a device that wants only glyphs.
  virtual void note_ruling(const geometry::Rect& /*painted*/) {}

  // `transform` maps the declared grid of samples, with its origin at the top left, to device
  // space. An image comes with no soft mask and Normal blending; where it needs more than that, or
  // an opacity, a group has been opened around it.
  virtual void draw_image(const Image& image, const geometry::Affine& transform) = 0;

  virtual void push_clip_path(const ClipPath& clip) = 0;
  virtual void pop_clip_path() = 0;

  virtual void set_soft_mask(const std::optional<SoftMask>& mask) = 0;
  virtual void set_blend_mode(BlendMode mode) = 0;

  // The group holds what is drawn until the matching pop.
  virtual void push_transparency_group(const TransparencyGroup& group) = 0;
  virtual void pop_transparency_group() = 0;
};

// Ignores every call: for devices that want only a few.
class NullDevice : public Device {
 public:
  void draw_path(const geometry::Path&, const geometry::Affine&, const Paint&,
                 const PathDrawMode&) override {}
  void draw_glyph(const font::Glyph&, const geometry::Affine&, const geometry::Affine&,
                  const Paint&, const GlyphDrawMode&) override {}
  void draw_image(const Image&, const geometry::Affine&) override {}
  void push_clip_path(const ClipPath&) override {}
  void pop_clip_path() override {}
  void set_soft_mask(const std::optional<SoftMask>&) override {}
  void set_blend_mode(BlendMode) override {}
  void push_transparency_group(const TransparencyGroup&) override {}
  void pop_transparency_group() override {}
};

}  // namespace pdf_interpret
