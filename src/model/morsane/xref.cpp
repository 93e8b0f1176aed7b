/*
 * Keeps the rows sorted by object number, with no number twice. The constructor brings any input
 * into that form, and the other methods both rely on it and preserve it.
 */
#include "model/morsane/xref.h"

#include <algorithm>
#include <iterator>

namespace tavorine_morsane {

Xref::Xref(uint32_t size, XrefKind kind, std::vector<Row> rows)
    : size(size), kind(kind), rows_(std::move(rows)) {
  if (!std::ranges::is_sorted(rows_, {}, &Row::number)) {
    // Must be stable, so that of equal numbers the later row stays behind the earlier.
    std::ranges::stable_sort(rows_, {}, &Row::number);
  }
  // From the back, so that the last of equal numbers stays.
  const auto kept_end = std::unique(rows_.rbegin(), rows_.rend(), [](const Row& a, const Row& b) {
    return a.number == b.number;
  });
  // The survivors are packed at the back, so the front is what goes.
  rows_.erase(rows_.begin(), kept_end.base());
}

const XrefEntry* Xref::find(uint32_t number) const {
  // Most tables have no gaps.
  if (number < rows_.size() && rows_[number].number == number) return &rows_[number].entry;
  // Reached if numbers are missing, as the row's index then differs from its number.
  const auto row = std::ranges::lower_bound(rows_, number, {}, &Row::number);
  return row != rows_.end() && row->number == number ? &row->entry : nullptr;
}

void Xref::insert(uint32_t number, XrefEntry entry) {
  if (rows_.empty() || rows_.back().number < number) return rows_.push_back({number, entry});
  // The last number is not below `number` here, so this never yields end().
  const auto row = std::ranges::lower_bound(rows_, number, {}, &Row::number);
  if (row->number == number) {
    row->entry = entry;
  } else {
    rows_.insert(row, {number, entry});
  }
}

void Xref::merge(const Xref& older) {
  std::vector<Row> merged;
  merged.reserve(rows_.size() + older.rows_.size());
  // Of equal numbers set_union takes the row from the first range, so the entries here win.
  std::ranges::set_union(rows_, older.rows_, std::back_inserter(merged), {}, &Row::number,
                         &Row::number);
  rows_ = std::move(merged);
}

}  // namespace tavorine_morsane
