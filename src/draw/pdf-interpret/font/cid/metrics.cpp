#include "draw/pdf-interpret/font/cid/metrics.h"

#include <limits>
#include <numeric>
#include <queue>

namespace pdf_interpret::font {
namespace {

using pdf_syntax::Array;

// Gives how many it could read.
template <size_t N>
size_t read_numbers(pdf_syntax::FlexArrayIter& elements, std::array<float, N>& numbers) {
  for (size_t i = 0; i < N; ++i) {
    const auto number = elements.next<float>();
    if (!number) return i;
    numbers[i] = *number;
  }
  return N;
}

}  // namespace

template <size_t N>
CidTable<N>::CidTable(const Array& entries) {
  auto elements = entries.flex_iter();
  while (const auto first = elements.next<uint32_t>()) {
    const auto second = elements.next<pdf_syntax::Object>();
    if (!second) break;
    if (const auto* list = second->get_if<Array>()) {
      if (read_list(*first, *list)) continue;
      ranges_.clear();
      return;
    }
    const auto last = second->as<uint32_t>();
    Numbers numbers;
    if (!last || read_numbers(elements, numbers) < N) break;
    if (*first <= *last) ranges_.push_back({*first, *last, numbers});
  }
  const auto collide = [](const Range& a, const Range& b) { return a.last >= b.first; };
  if (std::ranges::adjacent_find(ranges_, collide) != ranges_.end()) resolve_overlaps();
}

template <size_t N>
bool CidTable<N>::read_list(uint32_t first, const Array& list) {
  auto elements = list.flex_iter();
  for (uint32_t cid = first;; ++cid) {
    Numbers numbers;
    const size_t count = read_numbers(elements, numbers);
    if (count < N) return count == 0;
    if (cid == std::numeric_limits<uint32_t>::max()) return false;
    if (cid != first && ranges_.back().numbers == numbers) {
      ranges_.back().last = cid;
    } else {
      ranges_.push_back({cid, cid, numbers});
    }
  }
}

// Sweeps over the CIDs with a heap of the ranges begun, which has the latest entry on top.
template <size_t N>
void CidTable<N>::resolve_overlaps() {
  std::vector<size_t> by_start(ranges_.size());
  std::iota(by_start.begin(), by_start.end(), 0);
  std::ranges::sort(by_start, {}, [&](size_t i) { return ranges_[i].first; });

  std::vector<Range> disjoint;
  std::priority_queue<size_t> begun;
  uint64_t cid = 0;
  const auto sweep_to = [&](uint64_t limit) {
    while (!begun.empty() && cid < limit) {
      const Range& latest = ranges_[begun.top()];
      if (latest.last < cid) {
        begun.pop();
        continue;
      }
      const auto last = static_cast<uint32_t>(std::min<uint64_t>(latest.last, limit - 1));
      disjoint.push_back({static_cast<uint32_t>(cid), last, latest.numbers});
      cid = uint64_t{last} + 1;
    }
    cid = limit;
  };
  for (const size_t i : by_start) {
    sweep_to(ranges_[i].first);
    begun.push(i);
  }
  sweep_to(uint64_t{1} << 32);
  ranges_ = std::move(disjoint);
}

CidMetrics::CidMetrics(const pdf_syntax::Dict& cid_font, bool is_vertical)
    : widths_(cid_font.get<Array>("W").value_or(Array())),
      default_width_(cid_font.get<float>("DW").value_or(1000)) {
  if (!is_vertical) return;
  vertical_ = CidTable<3>(cid_font.get<Array>("W2").value_or(Array()));
  default_vertical_ = cid_font.get<std::array<float, 2>>("DW2").value_or(default_vertical_);
}

CidMetrics::Vertical CidMetrics::vertical(uint32_t cid) const {
  if (const auto* own = vertical_.find(cid)) return {(*own)[0], (*own)[1], (*own)[2]};
  const auto [y, advance] = default_vertical_;
  return {advance, width(cid) / 2, y};
}

}  // namespace pdf_interpret::font
