#pragma once

#include <array>
#include <cstdint>
#include <cstdlib>

#include "base/support/bytes.h"
#include "base/support/functional.h"
#include "base/support/handle.h"

namespace pdf_interpret {

// Converts 8-bit samples of one to four components through a grid of converted colours. With one
// or two components every colour is a node; with more, nodes are interpolated.
//
// A node is converted when a sample first needs it, so a small image pays for a few nodes and not
// for the whole grid. Results do not depend on what was converted before. Safe to call from any
// thread.
class ColorGrid {
 public:
  static constexpr size_t kMaxComponents = 4;

  // The exact conversion of one colour from samples to RGB. It must be the same in every call.
  using Exact = support::FunctionRef<void(support::Bytes, support::MutableBytes)>;

  explicit ColorGrid(size_t num_components);

  // The buffers hold the same number of colours.
  void convert(support::Bytes samples, support::MutableBytes rgb, Exact exact) const;

 private:
  // The node at or below a sample, and the way from there to the next one in 256ths.
  struct Position {
    uint16_t node;
    uint16_t fraction;
  };

  template <size_t N>
  void look_up(support::Bytes samples, uint8_t* rgb, Exact exact) const;
  template <size_t N>
  void interpolate(support::Bytes samples, uint8_t* rgb, Exact exact) const;

  uint64_t load(uint32_t index) const;
  [[gnu::noinline]] uint64_t convert_node(uint32_t index, Exact exact) const;

  size_t num_components_;
  std::array<Position, 256> positions_;
  // Red, green, blue and a 1 in four lanes of 16 bits, so that one product weights them all; zero
  // until converted. The first component varies fastest.
  support::Handle<uint64_t, std::free> nodes_;
};

}  // namespace pdf_interpret
