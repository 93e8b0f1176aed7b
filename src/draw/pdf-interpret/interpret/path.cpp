/*
 * Turns paths and shadings into device calls, using the paint, transform and compositing of the
 * current state. Fills and strokes stop early when the content is hidden; otherwise they resolve
 * the paint and send the compositing settings before the shape that depends on them. Rectangles go
 * to the device as such where nothing is lost by it, and fills too thin to show become hairlines.
 */
#include "draw/pdf-interpret/interpret/path.h"

#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"

namespace pdf_interpret {
namespace {

using geometry::Path;
using geometry::Rect;
using geometry::Verb;

// Whether a fill within these bounds would cover no pixel, although the file means to draw a line.
bool is_sliver(const Rect& bounds, const geometry::Affine& ctm) {
  // Both conditions must hold for a side: thin in user space and under one pixel on the device. A
  // width of 0.003 at a scale of 1000 covers 3 pixels and is filled as usual.
  return (bounds.width() <= kGeometryTolerance && bounds.width() * ctm.x_scale() < 1) ||
         (bounds.height() <= kGeometryTolerance && bounds.height() * ctm.y_scale() < 1);
}

// With one side close to zero, the diagonal of the bounds runs along the thin shape itself.
void draw_hairline(Device& device, const Rect& bounds, const geometry::Affine& ctm,
                   const Paint& paint) {
  Path diagonal;
  diagonal.move_to({bounds.x0, bounds.y0});
  diagonal.line_to({bounds.x1, bounds.y1});
  device.draw_path(diagonal, ctm, paint,
                   StrokeProps{.line_width = 0.001f, .line_join = LineJoin::Bevel});
}

// Works on a copy, since the state's pattern may be used again and would otherwise gather
// transforms. It is placed by the root transform, not the current one, so `cm` does not move it.
// The transfer function goes along because the pattern's colors are not known yet.
Paint place_pattern(const PaintData& side, const State& state) {
  Pattern pattern = *side.pattern;
  pattern.pre_concat_transform(state.root_transform);
  pattern.set_color({side.color.components, side.color.space.underlying(), side.color.alpha});
  pattern.set_transfer_function(state.graphics_state.transfer_function);
  return pattern;
}

}  // namespace

Paint get_paint(const Context& context, bool stroke) {
  const GraphicsState& graphics = context.get().graphics_state;
  const PaintData& side = stroke ? graphics.stroke : graphics.fill;
  if (side.color.space.kind() == ColorSpace::Kind::Pattern) {
    // Without a pattern the paint is fully transparent, so that the shape does not show in a
    // leftover color.
    if (!side.pattern) return Color{{0}, ColorSpace::device_gray(), 0};
    return place_pattern(side, context.get());
  }
  if (!graphics.transfer_function) return side.color;
  return Color::from_rgba(graphics.transfer_function->apply(side.color.to_rgba()));
}

void fill_path_impl(Context& context, Device& device, const Path& path, FillRule rule) {
  if (!context.is_visible()) return;
  const Paint paint = get_paint(context, false);
  const geometry::Affine& ctm = context.get().ctm;
  context.send_compositing(device);

  const auto rect = path.as_rect();
  // Control points enclose their curves, so a path found thin by these bounds really is thin.
  const Rect bounds = rect ? *rect : path.control_bounds();
  if (is_sliver(bounds, ctm)) {
    draw_hairline(device, bounds, ctm, paint);
  } else if (rect) {
    device.draw_rect(*rect, ctm, paint, rule);
  } else {
    device.draw_path(path, ctm, paint, rule);
  }
}

void stroke_path_impl(Context& context, Device& device, const Path& path) {
  if (!context.is_visible()) return;
  const Paint paint = get_paint(context, true);
  const StrokeProps props = context.stroke_props();
  context.send_compositing(device);

  // A Rect has no start and no direction, which caps and dashes need.
  const auto rect = path.as_rect();
  if (rect && path.verbs().back() == Verb::Close && props.dash_array.empty()) {
    device.draw_rect(*rect, context.get().ctm, paint, props);
  } else {
    device.draw_path(path, context.get().ctm, paint, props);
  }
}

void paint_shading(Context& context, Device& device, Pattern shading) {
  const State& state = context.get();
  // A shading painted directly follows the current transform, which must have an inverse, and
  // fills the clip's bounds. Those are already in device space, hence the identity transform in
  // the call below. Of the fill color only the opacity is used.
  if (!state.ctm.inverse() || context.bbox().is_empty()) return;
  shading.pre_concat_transform(state.ctm);
  shading.set_color({.alpha = state.graphics_state.fill.color.alpha});
  shading.set_transfer_function(state.graphics_state.transfer_function);
  context.send_compositing(device);
  // Whole pixels, or the edge of the clip would be anti-aliased twice.
  device.draw_rect(context.bbox().rounded_out(), {}, std::move(shading), FillRule::NonZero);
}

}  // namespace pdf_interpret
