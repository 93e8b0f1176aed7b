#pragma once

#include <memory>
#include <vector>

#include "base/geometry/path.h"
#include "draw/pdf-interpret/interpret/current_path.h"
#include "draw/pdf-interpret/optional_content.h"
#include "draw/pdf-interpret/page_run.h"
#include "draw/pdf-interpret/state.h"

namespace pdf_interpret {

class Device;

// All that changes while content is drawn on one device. Forms run in their caller's context; soft
// masks, pattern cells and Type 3 glyphs each in one of their own. Used by one thread at a time.
//
// `clip_bounds` is the part of device space that can be painted. A clip that holds all of it is not
// sent to the device.
class Context {
 public:
  // For a page. `xref` must outlive the context.
  Context(const geometry::Affine& initial_transform, const geometry::Rect& clip_bounds,
          const pdf_syntax::XRef& xref, InterpreterSettings settings);
  // For content nested in a page. Patterns are anchored to the CTM of `state`.
  Context(PageRun& run, State state, const geometry::Rect& clip_bounds);
  Context(const Context&) = delete;
  Context& operator=(const Context&) = delete;

  PageRun& run() const { return run_; }
  const InterpreterSettings& settings() const { return run_.settings(); }

  // The current state. The reference ends at the next save or restore.
  State& get() { return states_.back(); }
  const State& get() const { return states_.back(); }

  size_t state_depth() const { return states_.size(); }
  void save_state();
  // Pops the clips set since the save. The first state is never removed.
  void restore_state(Device& device);

  void pre_concat_affine(const geometry::Affine& transform) { get().ctm = get().ctm * transform; }
  // Anchors patterns to the current CTM, until the current state is restored.
  void push_root_transform() { get().root_transform = get().ctm; }

  // Both take user space, and hold until the current state is restored.
  void push_clip_path(const geometry::Path& path, FillRule rule, Device& device);
  void push_clip_rect(const geometry::Rect& rect, Device& device);
  const geometry::Rect& bbox() const { return get().clip_bounds; }

  StrokeProps stroke_props() const;
  // Sends the current soft mask and blend mode, as must be done before painting.
  void send_compositing(Device& device) const;

  CurrentPath& current_path() { return current_path_; }
  OcgState& ocg_state() { return ocg_state_; }
  // False inside optional content that is off.
  bool is_visible() const { return ocg_state_.is_visible(); }

 private:
  void start(State state, const geometry::Rect& clip_bounds);
  void push_device_clip(FillRule rule, Device& device);

  std::unique_ptr<PageRun> own_run_;
  PageRun& run_;
  std::vector<State> states_;
  CurrentPath current_path_;
  geometry::Path device_clip_;  // only a buffer
  OcgState ocg_state_;
};

}  // namespace pdf_interpret
