/*
 * Finds where a measured shape is cut to fit the room on a page. find_cut() applies the intact
 * rule and cut_regardless() picks the method for the shape's units; flows and rows come back
 * through find_cut() for their children, positioned content directly through cut_regardless(), so
 * cuts nest. Each method works from the start of the piece and returns a new Cut with the height
 * of what follows it, or null if no cut is made.
 */
#include "xfa/xfa-layout-engine/layout/split.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/support/work.h"

namespace xfa_layout_engine::layout {
namespace {

constexpr double kPositionedTolerance = 1.0;
constexpr uint64_t kWorkPerBand = 20;

// As find_cut, but also of a piece that is to stay intact.
SharedCut cut_regardless(const Piece& piece, Room room);

// With a frame of 4, lines of 10 and room for 33.6, three lines reach 34, which is within the
// tolerance, and a fourth does not fit. A cut needs lines on both sides, so none or all of them
// fitting gives null.
SharedCut cut_text(const Piece& piece, Room room) {
  const Shape& shape = *piece.shape;
  const auto lines = std::get<WrappedText>(shape.content).lines.subspan(piece.first_unit());
  support::spend_work(lines.size());
  size_t fitting = 0;
  double height = shape.frame_height;
  for (; fitting < lines.size(); ++fitting) {
    if (height + lines[fitting].height > room.height + kFlowTolerance) break;
    height += lines[fitting].height;
  }
  if (fitting == 0 || fitting == lines.size()) return nullptr;

  auto cut = std::make_shared<Cut>();
  cut->next = piece.first_unit() + fitting;
  cut->height = shape.frame_height + text::height_of(lines.subspan(fitting));
  return cut;
}

// Children that end too low move on together. Only one that is higher than a page is cut.
SharedCut cut_positioned(const Piece& piece, Room room) {
  const Shape& shape = *piece.shape;
  const double whole_page = room.whole_page - shape.frame_height;
  // The bottom of the space for content, from the top of the part: only what the frame adds below
  // the content is taken off.
  const double end = room.height - (shape.frame_height - shape.top_inset);
  const auto piece_of = [&](const PositionedChild& child) {
    return Piece{shape.slots[child.slot].shape, child.from};
  };
  // Whether a part of the child stays before the cut.
  const auto cut_through = [&](PositionedChild& child, bool at_top) {
    auto inner = cut_regardless(piece_of(child), {end - child.y, whole_page, at_top});
    if (!inner) return false;
    child = {child.slot, end, std::move(inner)};
    return true;
  };

  auto cut = std::make_shared<Cut>();
  std::vector<PositionedChild>& left = cut->children;
  bool shows_any = false;
  for (PositionedChild& child : piece.children()) {
    const double height = piece_of(child).reach() - kPositionedTolerance;
    const bool fits = child.y + height <= room.height;
    // `|=` does not short-circuit, so a tall child is cut even after another has been found to
    // fit.
    shows_any |= fits || (height > whole_page && cut_through(child, false));
    if (!fits) left.push_back(std::move(child));
  }
  const auto by_height = [](const auto& a, const auto& b) { return a.y < b.y; };
  // Something has to stay here, or the next page would face the same problem: the topmost child is
  // cut or, if it cannot be, is taken off the list and overflows.
  if (!shows_any && room.at_top) {
    const auto topmost = std::ranges::min_element(left, by_height);
    if (!cut_through(*topmost, true)) left.erase(topmost);
    shows_any = true;
  }
  if (!shows_any || left.empty()) return nullptr;

  // The topmost of them then stands at the top margin.
  const double lift = std::ranges::min_element(left, by_height)->y - shape.top_inset;
  for (PositionedChild& child : left) {
    child.y -= lift;
    cut->height = std::fmax(
        cut->height, child.y - shape.top_inset + piece_of(child).reach() + shape.frame_height);
  }
  return cut;
}

SharedCut cut_row(const Piece& piece, Room room) {
  const size_t count = piece.shape->slots.size();
  support::spend_memory(count * sizeof(SharedCut));
  room.honours_breaks = false;

  auto cut = std::make_shared<Cut>();
  cut->cells.resize(count);
  bool goes_on = false;
  for (size_t i = 0; i < count; ++i) {
    const auto cell = piece.cell(i);
    // When another cell is cut, one that is too high but cannot be cut stays here whole and counts
    // as ended.
    if (cell && cell->height() > room.height) cut->cells[i] = find_cut(*cell, room);
    if (!cut->cells[i]) continue;
    goes_on = true;
    cut->height = std::fmax(cut->height, cut->cells[i]->height);
  }
  return goes_on ? cut : nullptr;
}

// Before a band, or through its child.
SharedCut cut_at_band(const Shape& shape, size_t index, SharedCut inner = nullptr) {
  const Band& band = shape.bands[index];
  const auto bottom = [&](const Band& b) { return shape.slots[b.first_slot].y + b.height; };
  const Piece child{shape.sole_child(band), inner};

  auto cut = std::make_shared<Cut>();
  cut->next = index;
  // With a frame of 6 and bands of 20, 30 and 40, a cut before the second leaves 6 + 30 + 40 = 76;
  // a cut through its child with 12 left gives 6 + 12 + 40 = 58.
  cut->height = shape.frame_height + (inner ? inner->height : band.height) +
                (bottom(shape.bands.back()) - bottom(band));
  // A break before band `index` itself is not counted, as that band now opens a part.
  cut->has_break = shape.last_break_band > index || (child.shape != nullptr && child.has_break());
  cut->inner = std::move(inner);
  return cut;
}

SharedCut cut_flow(const Piece& piece, Room room) {
  const Shape& shape = *piece.shape;
  const size_t first = piece.first_unit();
  double space = room.height - shape.frame_height;
  std::optional<size_t> last_free_joint;  // the last band so far that no keep rule ties upward

  for (size_t i = first; i < shape.bands.size(); ++i) {
    support::spend_work(kWorkPerBand);
    const Band& band = shape.bands[i];
    // A break before the first band is passed over, or a part that opens with one would be cut
    // with nothing before the cut.
    if (i > first && band.break_before && room.honours_breaks) return cut_at_band(shape, i);

    const Piece child{shape.sole_child(band), piece.cut_in_band(i)};
    const double height = child.from ? child.height() : band.height;
    const Room below{space, room.whole_page - shape.frame_height, room.at_top && i == first,
                     room.honours_breaks};
    if (child.shape != nullptr && (height > space || (child.has_break() && room.honours_breaks))) {
      if (auto inner = find_cut(child, below)) {
        return cut_at_band(shape, i, std::move(inner));
      }
    }

    if (height > space + kFlowTolerance && !below.at_top) {
      // Goes back past bands that are to stay with the next: if band 1 is kept with band 2 and
      // band 2 does not fit, the joint is 1 and both move on.
      if (last_free_joint) return cut_at_band(shape, *last_free_joint);
      return room.at_top ? cut_at_band(shape, i) : nullptr;
    }
    space -= height;
    if (!band.keep_with_next) last_free_joint = i + 1;
  }
  return nullptr;
}

SharedCut cut_regardless(const Piece& piece, Room room) {
  if (room.height <= 0) return nullptr;
  switch (piece.shape->units) {
    case Shape::Units::Lines: return cut_text(piece, room);
    case Shape::Units::Bands: return cut_flow(piece, room);
    case Shape::Units::Slots: return cut_positioned(piece, room);
    case Shape::Units::Cells: return cut_row(piece, room);
    case Shape::Units::None: break;
  }
  return nullptr;
}

}  // namespace

std::vector<PositionedChild> Piece::children() const {
  support::spend_memory(shape->slots.size() * sizeof(PositionedChild));
  if (from) return from->children;
  std::vector<PositionedChild> all;
  all.reserve(shape->slots.size());
  for (const Slot& slot : shape->slots) all.push_back({all.size(), slot.y, nullptr});
  return all;
}

SharedCut find_cut(const Piece& piece, Room room) {
  const bool stays_intact = piece.shape->intact && !room.at_top && !piece.has_break();
  return stays_intact ? nullptr : cut_regardless(piece, room);
}

}  // namespace xfa_layout_engine::layout
