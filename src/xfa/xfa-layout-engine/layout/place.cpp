/*
 * Builds the tree of layout boxes from measured shapes. place() appends one box and fills it
 * according to the units its shape is cut into, coming back to itself for the children, so that a
 * cut can run through several levels. The piece says where a part starts and `until` where it
 * ends; positions are counted from the top of the part, while the shapes stay unchanged.
 */
#include "xfa/xfa-layout-engine/layout/place.h"

#include <cmath>

#include "base/support/work.h"
#include "xfa/xfa-layout-engine/layout/split.h"

namespace xfa_layout_engine::layout {
namespace {

// Each of these fills the box of one part of a cut shape, and returns the height of its content.

double fill_with_lines(const Piece& piece, const Cut* until, LayoutNode& box) {
  auto& text = std::get<WrappedText>(box.content);
  const size_t first = piece.first_unit();
  const size_t count = (until != nullptr ? until->next : text.lines.size()) - first;
  text.lines = text.lines.subspan(first, count);
  return text::height_of(text.lines);
}

double fill_with_slots(const Piece& piece, const Cut* until, LayoutNode& box) {
  const Shape& shape = *piece.shape;
  // The children after the cut are in the same order as the piece's own, so one pass over both is
  // enough.
  auto later = until != nullptr ? std::span(until->children) : std::span<const PositionedChild>();
  double height = 0;
  for (const PositionedChild& child : piece.children()) {
    const Cut* child_until = nullptr;
    if (!later.empty() && later.front().slot == child.slot) {
      const SharedCut& next = later.front().from;
      later = later.subspan(1);
      if (next == child.from) continue;  // all that is left of it comes later
      child_until = next.get();
    }
    const Slot& slot = shape.slots[child.slot];
    place({slot.shape, child.from}, child_until, slot.x, child.y, box.children);
    height = std::fmax(height, child.y + box.children.back().height - shape.top_inset);
  }
  return height;
}

double fill_with_bands(const Piece& piece, const Cut* until, LayoutNode& box) {
  const Shape& shape = *piece.shape;
  // A band that is cut through belongs to both parts: with `next` 3 and an inner cut, band 3 is
  // drawn here down to that cut.
  const size_t end = until == nullptr ? shape.bands.size() : until->next + (until->inner ? 1 : 0);
  double height = 0;
  for (size_t i = piece.first_unit(); i < end; ++i) {
    const Band& band = shape.bands[i];
    const Slot& first = shape.slots[band.first_slot];
    const double y = shape.top_inset + height;
    const Piece child{first.shape, piece.cut_in_band(i)};
    const Cut* child_until = until != nullptr && i == until->next ? until->inner.get() : nullptr;
    if (child.from || child_until != nullptr) {
      place(child, child_until, first.x, y, box.children);
      height += box.children.back().height;
    } else {
      place_slots(shape.slots_of(band), 0, y - first.y, box.children);
      height += band.height;
    }
  }
  return height;
}

double fill_with_cells(const Piece& piece, const Cut* until, LayoutNode& box) {
  double height = 0;
  for (size_t i = 0; i < piece.shape->slots.size(); ++i) {
    const auto cell = piece.cell(i);
    if (!cell) continue;
    const Cut* cell_until = until != nullptr ? until->cells[i].get() : nullptr;
    place(*cell, cell_until, piece.shape->slots[i].x, 0, box.children);
    height = std::fmax(height, box.children.back().height);
  }
  // Only now is the tallest cell known; the others are stretched to it so that the row has an even
  // bottom edge.
  for (LayoutNode& cell : box.children) cell.height = height;
  return height;
}

void fill_whole(const Piece& piece, LayoutNode& box) {
  const Shape& shape = *piece.shape;
  if (shape.clipped) {
    const double height = shape.size.height;
    // Cuts the shape at its own height to leave out the bands that its maximum hides. `at_top`
    // lets even an intact shape be cut, and breaks are ignored because nothing moves to another
    // page. The cut is a temporary that lives until fill_with_bands() returns.
    const Room room{
        .height = height, .whole_page = height, .at_top = true, .honours_breaks = false};
    fill_with_bands(piece, find_cut(piece, room).get(), box);
  } else {
    box.children.reserve(shape.slots.size());
    place_slots(shape.slots, 0, 0, box.children);
  }
}

}  // namespace

void place(const Piece& piece, const Cut* until, double x, double y,
           std::vector<LayoutNode>& boxes) {
  const Shape& shape = *piece.shape;
  support::spend_memory(sizeof(LayoutNode));
  // The reference stays valid below, as the recursion appends to `box.children` and not to
  // `boxes`.
  LayoutNode& box = boxes.emplace_back();
  box.form_node = shape.id;
  box.x = x;
  box.y = y;
  box.width = shape.size.width;
  box.content = shape.content;

  if (!piece.from && until == nullptr) {
    box.height = shape.size.height;
    fill_whole(piece, box);
  } else if (shape.units == Shape::Units::Lines) {
    box.height = shape.frame_height + fill_with_lines(piece, until, box);
  } else if (shape.units == Shape::Units::Slots) {
    box.height = shape.frame_height + fill_with_slots(piece, until, box);
    // The first part keeps its measured height, though its content runs on below it.
    if (!piece.from && shape.overhang > 0) box.height = shape.size.height;
  } else if (shape.units == Shape::Units::Cells) {
    box.height = fill_with_cells(piece, until, box);
  } else {
    box.height = shape.frame_height + fill_with_bands(piece, until, box);
  }
}

void place_slots(std::span<const Slot> slots, double x, double y, std::vector<LayoutNode>& boxes) {
  for (const Slot& slot : slots) {
    place({slot.shape}, nullptr, x + slot.x, y + slot.y, boxes);
    boxes.back().height = slot.height;
  }
}

}  // namespace xfa_layout_engine::layout
