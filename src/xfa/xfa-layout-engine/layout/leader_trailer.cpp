/*
 * Finds the leader and trailer to repeat around content that goes on, and turns them into slots.
 * follow has to run first: it walks down to the node where the cut lies and notes the tables it
 * passes, whose columns measure then uses for heading rows.
 */
#include "xfa/xfa-layout-engine/layout/leader_trailer.h"

namespace xfa_layout_engine::layout {

void LeaderAndTrailer::follow(FormNodeId id, const std::optional<Piece>& carried) {
  const Outline& outline = context_.outline;
  Piece piece = carried.value_or(Piece{});
  if (piece.from) {
    double x = h_align_offset(outline.meta(id).style->h_align, piece.shape->size.width, width_);
    // Each step enters the band where the cut continues and adds its offset, so tables at 10 and
    // then 25 further in are noted at 10 and 35.
    while (piece.from && piece.shape->units == Shape::Units::Bands) {
      const Shape& shape = *piece.shape;
      if (!shape.columns.empty()) open_tables_.push_back({&shape, x});
      const Slot& slot = shape.slots[shape.bands[piece.from->next].first_slot];
      x += slot.x;
      piece = {slot.shape, piece.from->inner};
    }
    id = piece.shape->id;
  }

  // A node that only starts here shows its own heading anyway.
  const auto is_needed = [&](std::optional<FormNodeId> target) {
    return target && (piece.from || !outline.lies_within(*target, id));
  };
  const OverflowRefs own = context_.overflow.resolve_active_overflow_refs(id);
  if (is_needed(own.leader)) refs_.leader = own.leader;
  if (is_needed(own.trailer)) refs_.trailer = own.trailer;
}

std::optional<Slot> LeaderAndTrailer::measure(std::optional<FormNodeId> id) {
  const Outline& outline = context_.outline;
  if (!id || !form::takes_room(outline.meta(*id).presence)) return std::nullopt;

  if (types::is_row(outline.node(*id).layout)) {
    for (const auto& [table, x] : open_tables_) {
      // A row takes the columns of an open table only if that table is its parent; otherwise it is
      // measured by itself below.
      if (outline.parent(*id) != table->id) continue;
      const types::BoxModel& box = outline.node(table->id).box_model;
      const Shape& row = context_.measurer.measure_row(*id, table->columns,
                                                       table->size.width - box.surround().width);
      return Slot{&row, x + box.left_inset, 0, row.size.height};
    }
  }
  const Shape& shape = context_.measurer.measure(*id);
  return Slot{&shape, 0, 0, shape.size.height};
}

}  // namespace xfa_layout_engine::layout
