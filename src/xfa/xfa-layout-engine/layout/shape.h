// Measured nodes, and the points at which they are cut.
//
// Measuring decides where everything inside a node goes. Cutting and placing only read that, so
// the three cannot disagree.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "xfa/xfa-layout-engine/layout_dom.h"

namespace xfa_layout_engine::layout {

// By how much a line or a child of a flow may overrun the space that it has.
inline constexpr double kFlowTolerance = 0.5;
// Absorbs rounding: lengths that add up on paper are written to a thousandth of a millimetre.
inline constexpr double kSlack = 0.01;

struct Shape;

// One occurrence of a child, relative to the parent's top-left corner.
struct Slot {
  const Shape* shape;
  double x;
  double y;
  double height;  // the shape's own, except that a cell is as high as its row
};

// A stretch of a flow between two places where it may be cut: a child of a vertical flow, a row
// of a table or a line of a wrapping flow.
struct Band {
  size_t first_slot;
  size_t slot_count;
  double height;
  bool break_before = false;
  bool keep_with_next = false;
};

// A node at one width. All occurrences at that width share it.
struct Shape {
  // What a cut separates.
  enum class Units : uint8_t { None, Lines, Bands, Slots, Cells };

  form::FormNodeId id = 0;
  types::Size size;
  LayoutContent content;
  std::vector<Slot> slots;
  std::vector<Band> bands;      // stacked without gaps
  std::vector<double> columns;  // of a table

  double top_inset = 0;
  double frame_height = 0;  // what surrounds the content; every part of a cut node has it
  double overhang = 0;      // how far growable positioned content runs below the shape

  Units units = Units::None;
  bool intact = false;         // cut only when even a whole page is too small
  bool clipped = false;        // its maximum height hides some of its bands
  bool has_break = false;      // asks for a new page somewhere inside
  size_t last_break_band = 0;  // the last one with a break before or inside it

  std::span<const Slot> slots_of(const Band& band) const {
    return std::span(slots).subspan(band.first_slot, band.slot_count);
  }
  // Null if several stand side by side, which can then not be cut.
  const Shape* sole_child(const Band& band) const {
    return band.slot_count == 1 ? slots[band.first_slot].shape : nullptr;
  }
};

struct Cut;
using SharedCut = std::shared_ptr<const Cut>;

// A child of positioned content, in one part of its parent.
struct PositionedChild {
  size_t slot;
  double y;        // from the top of that part
  SharedCut from;  // where an earlier cut went through it, if it did
};

// Where a shape is cut. The part after the cut keeps the shape, and so its width, on any page.
struct Cut {
  size_t next = 0;  // the first line or band that does not lie wholly before the cut
  SharedCut inner;  // where that band's child is cut, if it is

  // Instead, for positioned content: the children after the cut.
  std::vector<PositionedChild> children;

  // Instead, for a table row: where each cell is cut. Null for one that ends before the cut.
  std::vector<SharedCut> cells;

  // Of the part after the cut.
  double height = 0;
  bool has_break = false;
};

// A shape, or what is left of it after a cut.
struct Piece {
  const Shape* shape = nullptr;
  SharedCut from = nullptr;

  double height() const { return from ? from->height : shape->size.height; }
  // Down to the end of its content.
  double reach() const { return from ? from->height : shape->size.height + shape->overhang; }
  bool has_break() const { return from ? from->has_break : shape->has_break; }
  size_t first_unit() const { return from ? from->next : 0; }

  // Where an earlier cut went through the child of a band, if it did.
  SharedCut cut_in_band(size_t band) const {
    return from && band == from->next ? from->inner : nullptr;
  }
  // What is left of a cell of a row, if anything.
  std::optional<Piece> cell(size_t index) const {
    if (from && !from->cells[index]) return std::nullopt;
    return Piece{shape->slots[index].shape, from ? from->cells[index] : nullptr};
  }
  // Of positioned content, in document order.
  std::vector<PositionedChild> children() const;
};

}  // namespace xfa_layout_engine::layout
