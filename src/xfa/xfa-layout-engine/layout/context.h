/*
 * Builds the measurer, the overflow resolver and the tracer over one outline, so that they all
 * describe the same form. Only a reference to the outline is kept, so it must outlive the context.
 */
#pragma once

#include "xfa/xfa-layout-engine/layout/measure.h"
#include "xfa/xfa-layout-engine/layout/outline.h"
#include "xfa/xfa-layout-engine/layout/overflow.h"
#include "xfa/xfa-layout-engine/layout/trace.h"

namespace xfa_layout_engine::layout {

// What the steps of one layout share.
struct Context {
  explicit Context(const Outline& outline)
      : outline(outline), measurer(outline), overflow(outline), tracer(outline) {}

  const Outline& outline;
  Measurer measurer;
  OverflowResolver overflow;
  Tracer tracer;
};

}  // namespace xfa_layout_engine::layout
