#include "xfa/xfa-layout-engine/layout/split.h"

#include <algorithm>
#include <cmath>
#include <compare>
#include <numeric>
#include <optional>

#include "base/support/work.h"

namespace xfa_layout_engine::layout {
namespace {

constexpr double kPositionedTolerance = 1.0;
constexpr uint64_t kWorkPerBand = 20;

SharedCut cut_text(const Piece& piece, Room room) {
  const Shape& shape = *piece.shape;
  const auto& text = std::get<WrappedText>(shape.content);
  const size_t left = text.lines.size() - piece.first_unit();
  const auto height_of = [&](size_t lines) {
    return shape.frame_height + static_cast<double>(lines) * text.line_height;
  };

  size_t fitting = 0;
  while (fitting < left && height_of(fitting + 1) <= room.height + kFlowTolerance) ++fitting;
  if (fitting == 0 || fitting == left) return nullptr;

  auto cut = std::make_shared<Cut>();
  cut->next = piece.first_unit() + fitting;
  cut->height = height_of(left - fitting);
  return cut;
}

std::vector<size_t> slots_from_the_top(const Shape& shape) {
  std::vector<size_t> order(shape.slots.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, [&](size_t a, size_t b) {
    return std::is_lt(std::weak_order(shape.slots[a].y, shape.slots[b].y));  // NaN has a place
  });
  return order;
}

// Positioned children are never cut: those that end too low move on together.
SharedCut cut_positioned(const Piece& piece, Room room) {
  const Shape& shape = *piece.shape;
  support::spend_memory(shape.slots.size() * sizeof(Slot));
  const auto bottom = [&](size_t slot) { return shape.slots[slot].y + shape.slots[slot].height; };

  auto cut = std::make_shared<Cut>();
  const double limit = room.height + piece.lift() + kPositionedTolerance;
  for (const size_t slot : piece.from ? piece.from->deferred : slots_from_the_top(shape)) {
    (bottom(slot) <= limit ? cut->shown : cut->deferred).push_back(slot);
  }
  if (cut->shown.empty() && room.at_top) {
    cut->shown.push_back(cut->deferred.front());
    cut->deferred.erase(cut->deferred.begin());
  }
  if (cut->shown.empty() || cut->deferred.empty()) return nullptr;

  const double top = shape.slots[cut->deferred.front()].y;
  for (const size_t slot : cut->deferred) {
    cut->height = std::fmax(cut->height, bottom(slot) - top + shape.frame_height);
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
  cut->height = shape.frame_height + (inner ? inner->height : band.height) +
                (bottom(shape.bands.back()) - bottom(band));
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
    if (i > first && band.break_before && room.honours_breaks) return cut_at_band(shape, i);

    const Piece child{shape.sole_child(band), piece.cut_in_band(i)};
    const double height = child.from ? child.height() : band.height;
    const Room below{space, room.at_top && i == first, room.honours_breaks};
    if (child.shape != nullptr && (height > space || (child.has_break() && room.honours_breaks))) {
      if (auto inner = find_cut(child, below)) {
        return cut_at_band(shape, i, std::move(inner));
      }
    }

    if (height > space + kFlowTolerance && !below.at_top) {
      if (last_free_joint) return cut_at_band(shape, *last_free_joint);
      return room.at_top ? cut_at_band(shape, i) : nullptr;
    }
    space -= height;
    if (!band.keep_with_next) last_free_joint = i + 1;
  }
  return nullptr;
}

}  // namespace

SharedCut find_cut(const Piece& piece, Room room) {
  if (room.height <= 0) return nullptr;
  if (piece.shape->intact && !room.at_top && !piece.has_break()) return nullptr;
  switch (piece.shape->units) {
    case Shape::Units::Lines: return cut_text(piece, room);
    case Shape::Units::Bands: return cut_flow(piece, room);
    case Shape::Units::Slots: return cut_positioned(piece, room);
    case Shape::Units::Cells: return cut_row(piece, room);
    case Shape::Units::None: break;
  }
  return nullptr;
}

}  // namespace xfa_layout_engine::layout
