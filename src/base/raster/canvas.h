#pragma once

#include <list>
#include <memory>
#include <memory_resource>
#include <vector>

#include "base/geometry/path.h"
#include "base/raster/band.h"
#include "base/raster/display_list.h"
#include "base/raster/outline/outliner.h"

namespace raster {

struct CanvasSettings {
  // Lies behind the drawing, whose blend modes do not see it.
  Pixel background = kTransparent;
  // With none or one, all work is done on the calling thread. The pixels are the same for any.
  size_t workers = 0;
  PixelAllocator allocate;
};

// A group, which is composited as a whole (ISO 32000-2, 11.4).
struct Layer {
  uint8_t opacity = 255;
  BlendMode blend_mode = BlendMode::Normal;
  std::shared_ptr<const Mask> mask;
  // Whether the blend modes in it ignore what lies behind it. In a layer that itself blends they
  // always do.
  bool is_isolated = true;
};

// Records drawing and then rasterises it band by band. Geometry may be any numbers: what is not
// finite draws nothing. For one thread at a time. Drawing can throw std::bad_alloc and
// support::WorkLimitExceeded.
class Canvas {
 public:
  // No coordinate of `area` is larger than 65535 either way.
  explicit Canvas(const Area& area, CanvasSettings settings = {});
  ~Canvas();
  Canvas(const Canvas&) = delete;
  Canvas& operator=(const Canvas&) = delete;

  const Area& area() const { return area_; }
  size_t workers() const { return settings_.workers; }
  // Holds every pixel that drawing can change under the present clips and masks.
  Area visible_area() const;
  // Holds every pixel that has been drawn on outside the open layers.
  const Area& drawn_area() const { return layers_.front().drawn; }

  void fill_path(const geometry::Path& path, const geometry::Affine& transform, FillRule rule,
                 const Paint& paint, Edges edges = Edges::Smooth);
  void fill_rect(const geometry::Rect& rect, const geometry::Affine& transform, const Paint& paint,
                 Edges edges = Edges::Smooth);
  void fill_area(const Area& area, const Paint& paint) { fill_rect(area.rect(), {}, paint); }
  // The values must not change until the canvas is finished.
  void fill_coverage(Coverage coverage, const Paint& paint);
  void stroke_path(const geometry::Path& path, const geometry::Affine& transform,
                   const Stroke& style, const Paint& paint);

  // Clips and layers are separate stacks, and a pop from an empty one does nothing. A clip acts on
  // what is drawn, not on the compositing of a layer.
  void push_clip(const geometry::Path& device_path, FillRule rule);
  void pop_clip();
  void push_layer(Layer layer);
  void pop_layer();

  // Multiplies all later drawing. Null for none.
  void set_mask(std::shared_ptr<const Mask> mask);
  const std::shared_ptr<const Mask>& mask() const { return mask_; }

  // Each closes the open layers and ends the canvas's use. The second may leave out pixels that
  // show only the background.
  Pixmap finish();
  Pixmap finish_drawn_area();

 private:
  struct OpenLayer {
    // Painting over is associative, and in a layer that is not isolated blending is too. So without
    // opacity and mask its content may as well go straight through.
    bool needs_pixels() const {
      return layer.opacity != 255 || layer.blend_mode != BlendMode::Normal || layer.mask ||
             (layer.is_isolated && holds_blending);
    }
    bool needs_backdrop() const { return !layer.is_isolated && holds_blending; }

    Layer layer;
    Area limit;
    Area drawn;
    // The index of its first command, unless that has been replayed.
    std::optional<size_t> begin;
    // Whether something may blend with what it shows so far.
    bool holds_blending = false;
  };

  void draw_outline(const EdgeList& outline, FillRule rule, Edges edges, const Paint& paint);
  void draw(Shape shape, const Area& bounds, const Paint& paint);
  void hold(std::shared_ptr<const void> object, size_t bytes);
  void flush_if_heavy();
  void replay(bool is_last);
  void make_bands();

  Area area_;
  CanvasSettings settings_;
  Outliner outliner_;

  std::vector<Clip*> clips_;
  std::vector<OpenLayer> layers_;  // the first is the canvas itself
  std::shared_ptr<const Mask> mask_;
  bool is_mask_held_ = false;

  // The record since the last replay, and what it points to.
  std::vector<Command> commands_;
  std::pmr::monotonic_buffer_resource outlines_;
  std::list<Clip> all_clips_;
  std::vector<std::shared_ptr<const void>> held_;
  size_t held_bytes_ = 0;

  Pixmap target_;
  std::vector<Band> bands_;
  int band_height_ = 0;
};

// The edges around the inside of a path, by the non-zero rule, as far as `window` reaches.
std::vector<Edge> trace(const geometry::Path& path, const geometry::Affine& transform,
                        const Area& window);
// How far that inside covers the pixels once it is moved by so many subpixels. The result is
// cropped to the shape and then widened to a size that is quick to paint.
Coverage rasterise(std::span<const Edge> outline, int dx, int dy);

}  // namespace raster
