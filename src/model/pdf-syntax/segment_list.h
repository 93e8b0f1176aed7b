#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <stdexcept>
#include <utility>
#include <vector>

#include "base/support/once.h"

namespace pdf_syntax {

// Write-once slots, addressed by index, whose values never move: a reference holds as long as the
// list. Segment k has 2^k slots and is allocated on first use. Safe to call from any thread.
template <typename T, size_t N = 32>
class SegmentList {
 public:
  static constexpr size_t kCapacity = (size_t{1} << N) - 1;

  // `init` runs once per index, while other callers for that index wait. If it throws, the next
  // caller tries again. It may fill other slots, but must not ask for its own.
  template <typename Init>
  const T& get_or_init(size_t index, Init&& init) const {
    const Place place = locate(index);
    const Segment& slots =
        segments_[place.segment].get_or_init([&] { return Segment(size_t{1} << place.segment); });
    return slots[place.offset].get_or_init(std::forward<Init>(init));
  }

  // Never waits: a slot that is still being filled is null too.
  const T* get(size_t index) const {
    const Place place = locate(index);
    const Segment* slots = segments_[place.segment].get();
    return slots ? (*slots)[place.offset].get() : nullptr;
  }

 private:
  using Segment = std::vector<support::Once<T>>;
  struct Place {
    size_t segment;
    size_t offset;
  };

  static Place locate(size_t index) {
    if (index >= kCapacity) throw std::length_error("segment list is out of capacity");
    const size_t segment = std::bit_width(index + 1) - 1;
    return {segment, index + 1 - (size_t{1} << segment)};
  }

  std::array<support::Once<Segment>, N> segments_;
};

}  // namespace pdf_syntax
