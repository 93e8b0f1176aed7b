// Chooses where a node that does not fit, or that asks for a new page, is cut.
#pragma once

#include "xfa/xfa-layout-engine/layout/shape.h"

namespace xfa_layout_engine::layout {

struct Room {
  double height = 0;
  double whole_page = 0;  // what there would be at the top of a page
  // Nothing stands above, so moving on would gain nothing: keep rules yield, and a first child
  // that is too high overflows.
  bool at_top = false;
  bool honours_breaks = true;
};

// The cut that leaves as much as possible in `room`, and something on either side. Null if there
// is none: the piece is then placed or moved as a whole.
SharedCut find_cut(const Piece& piece, Room room);

}  // namespace xfa_layout_engine::layout
