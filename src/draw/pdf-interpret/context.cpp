/*
 * Keeps the stack of graphics states for one run of content and tells the device about clips and
 * compositing as the stack changes. Each state counts the clips sent under it, so a restore can
 * pop just those that the state below does not have. Clip paths are brought to device space in one
 * shared buffer before they are tested and sent.
 */
#include "draw/pdf-interpret/context.h"

#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/interpret/path.h"

namespace pdf_interpret {

// own_run_ is declared before run_, so the PageRun exists by the time the reference is bound to
// it.
Context::Context(const geometry::Affine& initial_transform, const geometry::Rect& clip_bounds,
                 const pdf_syntax::XRef& xref, InterpreterSettings settings)
    : own_run_(std::make_unique<PageRun>(xref, std::move(settings))), run_(*own_run_) {
  start(State(initial_transform), clip_bounds);
}

Context::Context(PageRun& run, State state, const geometry::Rect& clip_bounds) : run_(run) {
  start(std::move(state), clip_bounds);
}

void Context::start(State state, const geometry::Rect& clip_bounds) {
  state.root_transform = state.ctm;
  state.clip_bounds = clip_bounds.normalized();
  state.clip_depth = 0;
  states_.reserve(4);
  states_.push_back(std::move(state));
}

void Context::save_state() { states_.push_back(get()); }

void Context::restore_state(Device& device) {
  if (states_.size() > 1) {
    const size_t clip_depth = get().clip_depth;
    states_.pop_back();
    // With a depth of 3 in the state just removed and 1 in the one below, this pops twice.
    for (size_t open = clip_depth; open > get().clip_depth; --open) device.pop_clip_path();
  }
  device.set_soft_mask(get().graphics_state.soft_mask);
}

void Context::push_clip_path(const geometry::Path& path, FillRule rule, Device& device) {
  if (!device.draws_graphics()) return;
  device_clip_.clear();
  device_clip_.append(path, get().ctm);
  push_device_clip(rule, device);
}

void Context::push_clip_rect(const geometry::Rect& rect, Device& device) {
  if (!device.draws_graphics()) return;
  device_clip_.clear();
  device_clip_.add_rect(rect);
  device_clip_.transform(get().ctm);
  push_device_clip(FillRule::NonZero, device);
}

void Context::push_device_clip(FillRule rule, Device& device) {
  State& state = get();
  const auto rect = device_clip_.as_rect();
  // A clip skipped here leaves clip_depth alone, so no pop is sent for it later.
  if (rect && rect->inflated(kGeometryTolerance, kGeometryTolerance).contains(state.clip_bounds)) {
    return;
  }
  device.push_clip_path({device_clip_, rule});
  // For a shape other than a rectangle this takes its bounding box, so clip_bounds can be larger
  // than the area left open.
  state.clip_bounds = state.clip_bounds.intersect(rect ? *rect : device_clip_.bounds());
  ++state.clip_depth;
}

StrokeProps Context::stroke_props() const {
  const GraphicsState& graphics = get().graphics_state;
  return {.line_width = graphics.line_width,
          .line_cap = graphics.line_cap,
          .line_join = graphics.line_join,
          .miter_limit = graphics.miter_limit,
          .dash_array = graphics.dash_array,
          .dash_offset = graphics.dash_offset};
}

void Context::send_compositing(Device& device) const {
  device.set_soft_mask(get().graphics_state.soft_mask);
  device.set_blend_mode(get().graphics_state.blend_mode);
}

}  // namespace pdf_interpret
