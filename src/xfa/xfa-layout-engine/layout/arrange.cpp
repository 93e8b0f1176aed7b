// Where the children of a container go, for each layout strategy.
#include <algorithm>
#include <cmath>
#include <utility>

#include "base/support/work.h"
#include "xfa/xfa-layout-engine/layout.h"
#include "xfa/xfa-layout-engine/layout/measure.h"

namespace xfa_layout_engine::layout {
namespace {

using types::LayoutStrategy;
using types::Size;
using types::TextAlign;

// The slot points at the child's shape instead of copying it, so the shape must live as long as
// the parent's slots.
void add_slot(Shape& parent, const Shape& child, double x, double y) {
  parent.slots.push_back({&child, x, y, child.size.height});
}

// Where a child of a right-to-left line stands, after others that are `used` wide together.
double x_from_right(std::optional<TextAlign> align, double child_width, double used, double width) {
  if (align == TextAlign::Left || align == TextAlign::Center) {
    return h_align_offset(align, child_width, width);
  }
  // With a width of 100 and 30 already used, a child 20 wide stands at 50, just left of the
  // others.
  return width - used - child_width;
}

}  // namespace

// The limit at zero keeps a box wider than the room at the left edge instead of giving a negative
// offset. A box 40 wide in 100 gets 30 when centered, 60 when right-aligned, and 0 otherwise, also
// when no alignment is set.
double h_align_offset(std::optional<TextAlign> align, double width, double available) {
  if (align == TextAlign::Center) return std::fmax((available - width) / 2, 0);
  if (align == TextAlign::Right) return std::fmax(available - width, 0);
  return 0;
}

// Swaps the gap on the left of each box for the gap on its right. In a width of 100, a box 30 wide
// at 0 moves to 70.
void mirror(std::span<Slot> slots, double width) {
  for (Slot& slot : slots) slot.x = width - slot.x - slot.shape->size.width;
}

// The size that arrange returns is dropped here, so callers get the slots, bands and columns but
// must not read the size of the result.
Shape Measurer::arrange_on_page(NodeIds ids, LayoutStrategy strategy, double width) {
  Shape page;
  if (strategy == LayoutStrategy::Table) {
    // The row with the most children sets the number of columns, all equally wide: rows of two and
    // four cells in a width of 200 give four columns of 50. Starting from 1 avoids a division by
    // zero when there are no rows or they are empty.
    size_t count = 1;
    for (const FormNodeId row : ids) count = std::max(count, outline_.node(row).children.size());
    count = std::min(count, kMaxColumns);
    page.columns.assign(count, width / static_cast<double>(count));
  }
  support::spend_memory(ids.size() * sizeof(Slot));
  arrange(page, ids, strategy, width);
  return page;
}

Size Measurer::arrange(Shape& shape, NodeIds children, LayoutStrategy strategy, double width) {
  shape.slots.reserve(children.size());
  switch (strategy) {
    case LayoutStrategy::Positioned: return arrange_positioned(shape, children);
    case LayoutStrategy::Row: return arrange_row(shape, children, width);
    case LayoutStrategy::RightToLeftRow: {
      const Size content = arrange_row(shape, children, width);
      // Mirrors within the content and not within `width`, so the last child starts at 0. Children
      // 30 and 50 wide go from 0 and 30 to 50 and 0.
      mirror(shape.slots, content.width);
      return content;
    }
    case LayoutStrategy::LeftToRightTB: return arrange_lines(shape, children, width, false);
    case LayoutStrategy::RightToLeftTB: return arrange_lines(shape, children, width, true);
    case LayoutStrategy::TopToBottom:
    case LayoutStrategy::Table: break;
  }
  // Columns have to be in the shape before this call, since they decide whether rows are measured
  // as table rows.
  return arrange_stack(shape, children, width);
}

Size Measurer::arrange_positioned(Shape& shape, NodeIds children) {
  Size content;
  for (const FormNodeId id : children) {
    const Shape& child = measure(id);
    const types::BoxModel& box = outline_.node(id).box_model;
    // The anchors form a grid of three by three, half the box apart, which turns with the box.
    const int anchor = static_cast<int>(outline_.meta(id).anchor_type);
    // Relies on the enumerators running row by row, from the top left to the bottom right.
    int row = anchor / 3;
    int column = anchor % 3;
    // The exchange stores the old row as the column and hands back the old column. The top left
    // (0, 0) thus becomes the bottom left (2, 0), and four turns lead back to the start.
    for (int turn = 0; turn < box.quarter_turns; ++turn) row = 2 - std::exchange(column, row);
    // The position in the form is that of the anchor, so a child 60 wide at 100 with its anchor in
    // the middle column starts at 70.
    const double x = box.x - child.size.width * column / 2;
    const double y = box.y - child.size.height * row / 2;
    add_slot(shape, child, x, y);
    // The extent counts from the origin, so whatever lies left of it or above it adds nothing.
    content.width = std::fmax(content.width, x + child.size.width);
    content.height = std::fmax(content.height, y + child.size.height);
  }
  return content;
}

// Ends with the child that crosses `width`.
Size Measurer::arrange_row(Shape& shape, NodeIds children, double width) {
  Size content;
  for (const FormNodeId id : children) {
    const Shape& child = measure(id);
    add_slot(shape, child, content.width, 0);
    content.width += child.size.width;
    content.height = std::fmax(content.height, child.size.height);
    // Checked after the slot is added, so the content may be wider than `width`. Later children
    // are neither measured nor given a slot, and there may be fewer slots than children.
    if (content.width > width + kSlack) break;
  }
  return content;
}

// A table is a vertical flow whose rows share their columns.
Size Measurer::arrange_stack(Shape& shape, NodeIds children, double width) {
  Size content{width, 0};
  for (const FormNodeId id : children) {
    const Shape& child = !shape.columns.empty() && is_row(id)
                             ? measure_row(id, shape.columns, width)
                             : measure(id, {Offer::Kind::Available, width});
    // Has to come before add_slot, because the number of slots so far is the index of the one
    // about to be added.
    shape.bands.push_back({shape.slots.size(), 1, child.size.height});
    add_slot(shape, child,
             h_align_offset(outline_.meta(id).style->h_align, child.size.width, width),
             content.height);
    content.width = std::fmax(content.width, child.size.width);
    content.height += child.size.height;
  }
  return content;
}

Size Measurer::arrange_lines(Shape& shape, NodeIds children, double width, bool right_to_left) {
  Size content{width, 0};
  for (size_t next = 0; next < children.size();) {
    // Using the child's index as the slot's index holds because each child gets one slot and the
    // shape starts without any.
    Band line{.first_slot = next, .slot_count = 0, .height = 0};
    double used = 0;
    for (; next < children.size(); ++next, ++line.slot_count) {
      const Shape& child = measure(children[next]);
      const double child_width = child.size.width;
      // The first child of a line is taken however wide it is, otherwise the outer loop would not
      // advance. Children without width do not use up the line either, so a wide one may still
      // follow them.
      if (line.slot_count > 0 && ((used > 0 && used + child_width > width + kSlack) ||
                                  breaks_between(children[next - 1], children[next]))) {
        break;
      }
      const auto align = outline_.meta(children[next]).style->h_align;
      add_slot(shape, child, right_to_left ? x_from_right(align, child_width, used, width) : used,
               content.height);
      used += child_width;
      line.height = std::fmax(line.height, child.size.height);
    }

    if (!right_to_left) {  // the first child aligns the whole line
      const auto align = outline_.meta(children[line.first_slot]).style->h_align;
      // Runs to the end of the slots, which is the end of this line because the next one has not
      // been started. If the line uses 60 of 100 and its first child is centered, all its slots
      // move by 20.
      for (Slot& slot : std::span(shape.slots).subspan(line.first_slot)) {
        slot.x += h_align_offset(align, used, width);
      }
    }
    shape.bands.push_back(line);
    content.width = std::fmax(content.width, used);
    content.height += line.height;
  }
  return content;
}

}  // namespace xfa_layout_engine::layout
