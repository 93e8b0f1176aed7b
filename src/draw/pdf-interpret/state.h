// The graphics state (ISO 32000-1, 8.4). A copy, made at every q, shares all that is large.
#pragma once

#include <optional>

#include "base/geometry/affine.h"
#include "draw/pdf-interpret/draw_mode.h"
#include "draw/pdf-interpret/interpret/text_state.h"
#include "draw/pdf-interpret/paint.h"
#include "draw/pdf-interpret/soft_mask.h"
#include "draw/pdf-interpret/transfer_function.h"

namespace pdf_interpret {

// What strokes, or fills, are painted with.
struct PaintData {
  Color color{{0}, ColorSpace::device_gray()};
  // Counts only while the colour space is a Pattern space. Not yet placed.
  std::shared_ptr<const Pattern> pattern;
};

struct GraphicsState {
  // Longer arrays are cut, since every q copies them.
  static constexpr size_t kMaxDashCount = 256;

  float line_width = 1;
  LineCap line_cap = LineCap::Butt;
  LineJoin line_join = LineJoin::Miter;
  BlendMode blend_mode = BlendMode::Normal;
  float miter_limit = 10;
  float dash_offset = 0;
  support::SmallVector<float, 4> dash_array;
  PaintData stroke;
  PaintData fill;
  std::optional<SoftMask> soft_mask;
  std::optional<ActiveTransferFunction> transfer_function;

  // A length of zero becomes a very short one, so that a round cap still makes a dot.
  void set_dash(std::span<const double> lengths, double phase);
};

struct State {
  explicit State(const geometry::Affine& transform) : ctm(transform) {}

  TextState text_state;
  GraphicsState graphics_state;
  geometry::Affine ctm;  // from user space to device space

  // The rest is kept by the Context, which sets it afresh in the state that it starts from.
  geometry::Affine root_transform;  // the CTM to which patterns are anchored
  geometry::Rect clip_bounds;       // in device space; never smaller than the clip
  size_t clip_depth = 0;            // the clips that the context has open on the device
};

// The operands of J and j. Unknown values give the default.
LineCap convert_line_cap(double value);
LineJoin convert_line_join(double value);

}  // namespace pdf_interpret
