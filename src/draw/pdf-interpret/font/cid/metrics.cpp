#include "draw/pdf-interpret/font/cid/metrics.h"

#include <limits>

#include "base/support/work.h"

namespace pdf_interpret::font {
namespace {

using pdf_syntax::Array;

// Room to list every CID four times. An array may refer to one long list over and over.
constexpr size_t kMaxListedCids = 4 << 16;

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

// False if the list ends among the numbers of one CID, or runs to the highest CID there is.
template <size_t N>
bool read_list(uint32_t first, const Array& list, CidTable<N>& table, size_t& room) {
  auto elements = list.flex_iter();
  for (uint32_t cid = first; room > 0; ++cid, --room) {
    std::array<float, N> numbers;
    const size_t count = read_numbers(elements, numbers);
    if (count < N) return count == 0;
    if (cid == std::numeric_limits<uint32_t>::max()) return false;
    table.add(cid, cid, numbers);
  }
  return true;
}

// Keeps what comes before the first malformed entry, but a malformed list spoils the whole.
template <size_t N>
CidTable<N> read_table(const std::optional<Array>& entries) {
  CidTable<N> table;
  size_t room = kMaxListedCids;
  auto elements = entries.value_or(Array()).flex_iter();
  while (const auto first = elements.next<uint32_t>()) {
    const auto second = elements.next<pdf_syntax::Object>();
    if (!second) break;
    if (const auto* list = second->get_if<Array>()) {
      if (!read_list(*first, *list, table, room)) return {};
      if (room == 0) break;
      continue;
    }
    const auto last = second->as<uint32_t>();
    std::array<float, N> numbers;
    if (!last || read_numbers(elements, numbers) < N) break;
    table.add(*first, *last, numbers);
  }
  table.finish(pdf_font::cmap::Precedence::LastAdded);
  // Any number of fonts can refer to one long list.
  support::spend_memory(table.memory_size());
  return table;
}

}  // namespace

CidMetrics::CidMetrics(const pdf_syntax::Dict& cid_font, bool is_vertical)
    : widths_(read_table<1>(cid_font.get<Array>("W"))),
      default_width_(cid_font.get<float>("DW").value_or(1000)) {
  if (!is_vertical) return;
  vertical_ = read_table<3>(cid_font.get<Array>("W2"));
  default_vertical_ = cid_font.get<std::array<float, 2>>("DW2").value_or(default_vertical_);
}

CidMetrics::Vertical CidMetrics::vertical(uint32_t cid) const {
  if (const auto own = vertical_.find(cid)) return {own->value[0], own->value[1], own->value[2]};
  const auto [y, advance] = default_vertical_;
  return {advance, width(cid) / 2, y};
}

}  // namespace pdf_interpret::font
