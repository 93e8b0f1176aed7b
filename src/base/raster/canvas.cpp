/*
 * Records drawing as a list of commands and rasterises them in bands, which can run in parallel.
 * Shapes are turned into boxes, outlines or coverages, cut to what clips, mask and layer leave
 * visible, and stored with raw pointers to objects that the canvas keeps alive. Replay happens
 * when the canvas is finished, or earlier when the record holds too much memory; the bands then
 * carry their open layers over to the next replay. At the end are two functions that trace and
 * rasterise an outline without a canvas.
 */
#include "base/raster/canvas.h"

#include "base/raster/kernels.h"
#include "base/support/huge_pages.h"
#include "base/support/memory_share.h"
#include "base/support/parallel.h"
#include "base/support/thread_data.h"
#include "base/support/work.h"

namespace raster {
namespace {

using geometry::Affine;
using geometry::Rect;

// A band of this many pixels fits in a second-level cache, together with a layer.
constexpr int kBandPixels = 1 << 16;
constexpr int kMinBandHeight = 16;
constexpr int kMaxBandHeight = 4096;
// A record that keeps more alive is replayed before it goes on.
constexpr size_t kMaxHeldBytes = size_t{64} << 20;

// A mask confines drawing only if it is zero outside its stored part; otherwise what lies beyond
// still shows.
Area confined_by(const Mask* mask, const Area& area) {
  return mask != nullptr && mask->outside == 0 ? area.intersect(mask->inside.area()) : area;
}

// The memory of a finished record, for the next canvas of this thread.
std::vector<Command>& spare_record() {
  // Taken by exchange in the constructor, so a second canvas on the same thread starts with an
  // empty vector instead of sharing this one.
  static const support::PerThread<std::vector<Command>> spares;
  return spares.get();
}

}  // namespace

Canvas::Canvas(const Area& area, CanvasSettings settings)
    : area_(area),
      settings_(std::move(settings)),
      layers_{{.limit = area}},
      commands_(std::exchange(spare_record(), {})) {}

Canvas::~Canvas() {
  constexpr size_t kMostSpared = (size_t{2} << 20) / sizeof(Command);
  std::vector<Command>& spare = spare_record();
  // The larger of the two buffers is kept, up to 2 MiB, so that one huge drawing does not tie up
  // memory for the life of the thread.
  if (commands_.capacity() <= spare.capacity() || commands_.capacity() > kMostSpared) return;
  commands_.clear();
  spare = std::move(commands_);
}

Area Canvas::visible_area() const {
  const Area unmasked = confined_by(mask_.get(), layers_.back().limit);
  return clips_.empty() ? unmasked : unmasked.intersect(clips_.back()->bounds);
}

void Canvas::fill_path(const geometry::Path& path, const Affine& transform, FillRule rule,
                       const Paint& paint, Edges edges) {
  draw_outline(outliner_.fill(path, transform, visible_area()), rule, edges, paint);
}

void Canvas::fill_rect(const Rect& rect, const Affine& transform, const Paint& paint, Edges edges) {
  if (!transform.keeps_axes()) {
    return fill_path(geometry::Path::from_rect(rect), transform, FillRule::NonZero, paint, edges);
  }
  if (!rect.is_finite() || !transform.is_finite()) return;
  const Rect bounds = transform.map_bounds(rect);
  Box box = Box::of(bounds, visible_area());
  // Hard edges widen the box to whole pixels: 1.5 to 4.25 becomes 1 to 5.
  if (edges == Edges::Hard) box = Box::of(box.touched_pixels().rect(), area_);
  draw(box, box.touched_pixels(), paint);
}

void Canvas::fill_coverage(Coverage coverage, const Paint& paint) {
  const Area bounds = coverage.area().intersect(visible_area());
  if (bounds.is_empty()) return;
  held_bytes_ += coverage.area().size();
  draw(std::move(coverage), bounds, paint);
}

void Canvas::stroke_path(const geometry::Path& path, const Affine& transform, const Stroke& style,
                         const Paint& paint) {
  draw_outline(outliner_.stroke(path, transform, style, visible_area()), FillRule::NonZero,
               Edges::Smooth, paint);
}

void Canvas::draw_outline(const EdgeList& outline, FillRule rule, Edges edges, const Paint& paint) {
  const Area bounds = outline.bounds();
  if (bounds.is_empty()) return;
  const std::span source = outline.edges();
  // The outliner owns the edges and reuses their memory, so the command gets a copy that lasts
  // until the record is replayed.
  auto* const copy = static_cast<Edge*>(outlines_.allocate(source.size_bytes(), alignof(Edge)));
  std::ranges::copy(source, copy);
  held_bytes_ += source.size_bytes();
  draw(Polygon{{copy, source.size()}, rule, edges, outline.is_tangled}, bounds, paint);
}

// Records one draw. Whatever the command points to must be held before `flush_if_heavy` runs at
// the end; a flush in between would drop objects that a later replay still needs.
void Canvas::draw(Shape shape, const Area& bounds, const Paint& paint) {
  if (bounds.is_empty()) return;
  Draw draw{.shape = std::move(shape), .mask = mask_.get()};
  if (const auto* shader = std::get_if<std::shared_ptr<const Shader>>(&paint)) {
    draw.shader = shader->get();
    hold(*shader, (*shader)->held_bytes());
  } else if (draw.color = std::get<Pixel>(paint); draw.color == kTransparent) {
    return;
  }
  // The mask is held and counted once per record, at the first draw that uses it.
  if (mask_ && !std::exchange(is_mask_held_, true)) hold(mask_, mask_->inside.area().size());
  // Where the clip hides nothing within the bounds, the command goes without it.
  if (!clips_.empty() && !clips_.back()->clear.contains(bounds)) draw.clip = clips_.back();
  commands_.push_back({bounds, std::move(draw)});
  layers_.back().drawn = layers_.back().drawn.unite(bounds);
  flush_if_heavy();
}

void Canvas::push_clip(const geometry::Path& device_path, FillRule rule) {
  const Clip* outer = clips_.empty() ? nullptr : clips_.back();
  const Area window = outer ? outer->bounds : area_;
  // The list never moves its elements, so draws and inner clips can point to them.
  Clip& clip = all_clips_.emplace_back();
  if (const auto rect = device_path.as_rect()) {
    Box box = Box::of(*rect, window);
    // Two rectangles make one, whose shared edges are not dimmed twice.
    if (const Box* outer_box = outer ? std::get_if<Box>(&outer->shape) : nullptr) {
      box.extent = box.extent.intersect(outer_box->extent);
      // The merged box already includes the outer one, so the chain goes on with the clip beyond
      // it.
      outer = outer->outer;
    }
    clip.shape = box;
    clip.bounds = box.touched_pixels();
    clip.clear = box.whole_pixels().intersect(outer ? outer->clear : area_);
  } else {
    const EdgeList& outline = outliner_.fill(device_path, {}, window);
    clip.outline.assign(outline.edges().begin(), outline.edges().end());
    clip.shape = Polygon{clip.outline, rule};
    clip.bounds = outline.bounds();
  }
  // An outer clip that leaves these bounds untouched would only cost time in the bands.
  clip.outer = outer && !outer->clear.contains(clip.bounds) ? outer : nullptr;
  clips_.push_back(&clip);
  held_bytes_ += sizeof clip + std::span(clip.outline).size_bytes();
  flush_if_heavy();
}

void Canvas::pop_clip() {
  if (clips_.empty()) return;
  // Recorded draws may still point to the clip, so it is only marked here and removed after a
  // replay.
  clips_.back()->is_in_force = false;
  clips_.pop_back();
}

void Canvas::push_layer(Layer layer) {
  layer.is_isolated |= layer.blend_mode != BlendMode::Normal;
  const Area limit =
      layer.opacity == 0 ? Area{} : confined_by(layer.mask.get(), layers_.back().limit);
  layers_.push_back({.layer = std::move(layer), .limit = limit, .begin = commands_.size()});
  // A placeholder with empty bounds, which replay skips. `pop_layer` fills it in if the layer
  // turns out to need pixels of its own.
  commands_.push_back({Area{}, BeginLayer{}});
}

void Canvas::pop_layer() {
  if (layers_.size() == 1) return;
  const OpenLayer open = std::move(layers_.back());
  layers_.pop_back();
  const Layer& layer = open.layer;
  const bool blends = layer.blend_mode != BlendMode::Normal && !open.drawn.is_empty();
  layers_.back().drawn = layers_.back().drawn.unite(open.drawn);
  // Blending inside an isolated layer stops there. A layer that is not isolated passes it on,
  // since the outer layer's pixels are then its backdrop.
  layers_.back().holds_blending |= blends || open.needs_backdrop();
  if (!open.needs_pixels()) return;
  if (open.begin) commands_[*open.begin] = {open.drawn, BeginLayer{open.needs_backdrop()}};
  if (layer.mask) hold(layer.mask, layer.mask->inside.area().size());
  // Beginning and end must have equal bounds, so that the same bands open and close the layer.
  // After an early replay both use `limit`.
  commands_.push_back(
      {open.begin ? open.drawn : open.limit,
       EndLayer{layer.opacity, layer.blend_mode, layer.mask.get(), open.needs_backdrop()}});
  flush_if_heavy();
}

void Canvas::set_mask(std::shared_ptr<const Mask> mask) {
  if (mask == mask_) return;
  mask_ = std::move(mask);
  is_mask_held_ = false;
}

Pixmap Canvas::finish() {
  while (layers_.size() > 1) pop_layer();
  replay(true);
  return std::move(target_);
}

Pixmap Canvas::finish_drawn_area() {
  while (layers_.size() > 1) pop_layer();
  // Once bands exist their pixels are tied to the full area, which is then returned whole.
  if (bands_.empty()) area_ = drawn_area();
  return finish();
}

void Canvas::hold(std::shared_ptr<const void> object, size_t bytes) {
  // Catches only a run of the same object. Holding one again later is harmless but counts its
  // bytes twice.
  if (!held_.empty() && held_.back() == object) return;
  held_.push_back(std::move(object));
  held_bytes_ += bytes;
}

void Canvas::flush_if_heavy() {
  if (held_bytes_ + commands_.size() * sizeof(Command) <= kMaxHeldBytes) [[likely]] {
    return;
  }
  // How far the open layers will reach is not known yet, nor whether anything will blend in them.
  for (OpenLayer& open : layers_) {
    // Assumes the worst for good, so that `pop_layer` decides as is done here about pixels and
    // backdrop, and the background is treated alike in the first and the last replay.
    open.holds_blending = true;
    if (open.begin && open.needs_pixels()) {
      commands_[*open.begin] = {open.limit, BeginLayer{open.needs_backdrop()}};
    }
    open.begin.reset();
  }
  replay(false);
  commands_.clear();
  outlines_.release();
  // Clips in force stay for later draws; their outer clips lie below them on the stack and so stay
  // too.
  all_clips_.remove_if([](const Clip& clip) { return !clip.is_in_force; });
  held_.clear();
  held_bytes_ = 0;
  is_mask_held_ = false;
}

// The bands depend on the area alone, which is why the number of workers changes no pixel.
void Canvas::make_bands() {
  constexpr uint64_t kWorkPerCanvas = 500;
  constexpr uint64_t kWorkPerPixel = 3;
  support::spend_work(kWorkPerCanvas + kWorkPerPixel * area_.size());
  // Memory from the caller's own allocator is not counted against the share.
  if (!settings_.allocate) support::claim_memory(area_.size() * sizeof(Pixel));
  target_ = Pixmap(area_, settings_.allocate);
  support::prefer_huge_pages(std::as_bytes(target_.values()));
  // A width of 800 gives 65536 / 800 = 81 rows. A width of 8000 would give 8 and is raised to 16.
  band_height_ =
      std::clamp(kBandPixels / std::max(area_.width(), 1), kMinBandHeight, kMaxBandHeight);
  for (int y = area_.y0; y < area_.y1; y += band_height_) {
    bands_.emplace_back(target_, Area{area_.x0, y, area_.x1, std::min(y + band_height_, area_.y1)});
  }
}

void Canvas::replay(bool is_last) {
  const bool is_first = bands_.empty();
  if (is_first) make_bands();
  for (const Command& command : commands_) {
    if (command.bounds.is_empty()) continue;
    // With bands of 81 rows from 0, a command on rows 100 to 199 goes to bands 1 and 2. Bounds
    // must lie within the area, or the index would leave the array.
    const int last = (command.bounds.y1 - 1 - area_.y0) / band_height_;
    for (int i = (command.bounds.y0 - area_.y0) / band_height_; i <= last; ++i) {
      bands_[i].enqueue(command);
    }
  }
  const Pixel background = settings_.background;
  // If something blends, the drawing starts on transparent pixels and the background is put behind
  // it at the very end. Otherwise painting straight onto the background gives the same result with
  // less work.
  const bool is_isolated = layers_.front().holds_blending && background != kTransparent;
  const auto replay_band = [&](size_t i) {
    if (is_first) bands_[i].clear(is_isolated ? kTransparent : background);
    bands_[i].replay();
    if (is_last && is_isolated) bands_[i].put_behind(background);
  };
  support::parallel_for(bands_.size(), replay_band, settings_.workers);
}

std::vector<Edge> trace(const geometry::Path& path, const Affine& transform, const Area& window) {
  static const support::PerThread<Outliner> outliners;
  const std::span edges = outliners.get().fill(path, transform, window).edges();
  // The edges belong to this thread's outliner, so the caller gets a copy.
  return {edges.begin(), edges.end()};
}

Coverage rasterise(std::span<const Edge> outline, int dx, int dy) {
  static const support::PerThread<std::vector<Edge>> buffers;
  const std::span moved = room_in(buffers.get(), outline.size());
  std::ranges::transform(outline, moved.begin(), [=](const Edge& edge) {
    return Edge{edge.x0 + dx, edge.y0 + dy, edge.x1 + dx, edge.y1 + dy};
  });
  Area area = touched_pixels(moved);
  // Rounds the width up to a multiple of the step; a width that is already one stays.
  area.x1 = area.x0 + support::ceil_div(area.width(), kPixelsPerStep) * kPixelsPerStep;
  return coverage_of(Polygon{moved}, area);
}

}  // namespace raster
