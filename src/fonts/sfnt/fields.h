// Reading the fields of a table. For this component only.
#pragma once

#include "base/support/bytes.h"

namespace sfnt {

template <std::integral T>
std::optional<T> field(support::Bytes table, uint64_t offset) {
  const auto bytes = support::slice(table, offset, sizeof(T));
  if (!bytes) return std::nullopt;
  return support::load_big_endian<T>(bytes->data());
}

// These give zero beyond the end.
inline uint16_t uint16_at(support::Bytes table, uint64_t offset) {
  return field<uint16_t>(table, offset).value_or(0);
}
inline int16_t int16_at(support::Bytes table, uint64_t offset) {
  return field<int16_t>(table, offset).value_or(0);
}
inline uint32_t uint32_at(support::Bytes table, uint64_t offset) {
  return field<uint32_t>(table, offset).value_or(0);
}

// The first index below `count` whose range ends at or after `code`, or `count`.
template <typename LastCode>
uint32_t find_range(uint32_t count, uint32_t code, LastCode last_code) {
  uint32_t low = 0;
  for (uint32_t high = count; low < high;) {
    const uint32_t middle = low + (high - low) / 2;
    if (last_code(middle) < code) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return low;
}

}  // namespace sfnt
