#pragma once

#include "base/geometry/rect.h"
#include "xfa/pdf-xfa/render/text.h"

namespace pdf_xfa::render {

// Never of negative size. The amounts are in the order top, right, bottom, left.
geometry::Rect inset(const geometry::Rect& area, const xfa_layout_engine::form::Edges<double>& by);

// The parts of a box inside its margins.
struct Regions {
  geometry::Rect caption;
  geometry::Rect value;
};

// A caption without a reserve takes the room that its text needs. That of a button, which has no
// value to show, takes it all.
Regions divide_box(const geometry::Rect& box, const xfa_layout_engine::types::BoxModel& model,
                   const StyledText& caption_text, bool is_button);

// Gives the caption of each growable field a reserve, and the field a size that holds it, for the
// layout counts no other room for it.
void reserve_room_for_captions(xfa_layout_engine::form::FormTree& tree);

}  // namespace pdf_xfa::render
