#pragma once

#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/settings.h"
#include "draw/pdf-interpret/x_object/decoded_image.h"

namespace pdf_syntax {
class Page;
}

namespace pdf_interpret {

// Writes down what it is asked to draw, one line for each call, with coordinates in device space:
//
//   fill [0 0 10 10] #ff0000ff           a rectangle, and its colour as RGBA
//   stroke M0,0 L5,5 Z w2 #000000ff      a path
//   clip [0 0 5 5], unclip, group 0.5, ungroup, image [..], stencil [..], glyph A 10,20
//
// A soft mask and a blend mode other than Normal (by number) are appended to the line. Like
// a renderer it decodes images and runs masks, pattern cells and Type 3 glyphs, between "{" and
// "}". It throws if clips and groups do not nest.
class RecordingDevice : public Device {
 public:
  explicit RecordingDevice(bool draws_graphics = true) : draws_graphics_(draws_graphics) {}

  // With one unit per point and y upward. Throws if clips or groups stay open.
  void run(const pdf_syntax::Page& page, const InterpreterSettings& settings = {});

  bool draws_graphics() const override { return draws_graphics_; }
  void draw_path(const geometry::Path& path, const geometry::Affine& transform, const Paint& paint,
                 const PathDrawMode& mode) override;
  void draw_rect(const geometry::Rect& rect, const geometry::Affine& transform, const Paint& paint,
                 const PathDrawMode& mode) override;
  void draw_glyph(const font::Glyph& glyph, const geometry::Affine& transform,
                  const geometry::Affine& glyph_transform, const Paint& paint,
                  const GlyphDrawMode& mode) override;
  void draw_image(const Image& image, const geometry::Affine& transform) override;
  void push_clip_path(const ClipPath& clip) override;
  void pop_clip_path() override { close("clip"); }
  void set_soft_mask(const std::optional<SoftMask>& mask) override { mask_ = mask; }
  void set_blend_mode(BlendMode mode) override { blend_mode_ = mode; }
  void push_transparency_group(const TransparencyGroup& group) override;
  void pop_transparency_group() override { close("group"); }

  // The lines, joined by "; ". Those past the first thousand are only counted.
  std::string log;
  size_t line_count = 0;
  std::vector<std::shared_ptr<const DecodedImageXObject>> images;

 private:
  void write(const std::string& line);
  void write_painted(std::string line, const Paint* paint, const std::optional<SoftMask>& mask,
                     BlendMode blend_mode);
  void write_shape(const std::string& shape, const Paint& paint, const PathDrawMode& mode);
  void nest(support::FunctionRef<void()> content);
  void close(std::string_view kind);

  bool draws_graphics_;
  std::optional<SoftMask> mask_;
  BlendMode blend_mode_ = BlendMode::Normal;
  std::vector<std::string_view> open_;
  std::unordered_set<CacheKey> seen_masks_;
};

// The log of the file's first page.
std::string trace(std::string_view file, const InterpreterSettings& settings = {});

}  // namespace pdf_interpret
