// Turns shapes into boxes.
#pragma once

#include <vector>

#include "xfa/xfa-layout-engine/layout/shape.h"

namespace xfa_layout_engine::layout {

// Appends the box, at (x, y), of what lies between the start of `piece` and `until`, which is null
// for its end.
void place(const Piece& piece, const Cut* until, double x, double y,
           std::vector<LayoutNode>& boxes);

// Appends a box for each slot, moved by (x, y).
void place_slots(std::span<const Slot> slots, double x, double y, std::vector<LayoutNode>& boxes);

}  // namespace xfa_layout_engine::layout
