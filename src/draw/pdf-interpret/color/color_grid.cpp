#include "draw/pdf-interpret/color/color_grid.h"

#include <algorithm>
#include <atomic>
#include <new>

namespace pdf_interpret {
namespace {

// The distance between nodes divides 255, so that black, white and the solid inks are exact.
constexpr uint32_t node_distance(size_t num_components) {
  return num_components <= 2 ? 1 : num_components == 3 ? 5 : 15;
}
constexpr uint32_t nodes_per_axis(size_t num_components) {
  return 255 / node_distance(num_components) + 1;
}
constexpr uint32_t axis_stride(size_t num_components, size_t axis) {
  uint32_t stride = 1;
  while (axis-- > 0) stride *= nodes_per_axis(num_components);
  return stride;
}

constexpr uint64_t kConverted = uint64_t{1} << 48;
constexpr uint32_t kWholeWeight = 256;
constexpr uint64_t kHalves = 0x0080'0080'0080;

void store(uint64_t lanes, uint8_t* rgb) {
  rgb[0] = static_cast<uint8_t>(lanes);
  rgb[1] = static_cast<uint8_t>(lanes >> 16);
  rgb[2] = static_cast<uint8_t>(lanes >> 32);
}

// Without branches: the order is as unpredictable as the image.
template <size_t N>
[[gnu::always_inline]] inline void sort_descending(std::array<uint32_t, N>& keys) {
  const auto order = [&](size_t i, size_t j) {
    const uint32_t larger = keys[i] > keys[j] ? keys[i] : keys[j];
    keys[j] ^= keys[i] ^ larger;
    keys[i] = larger;
  };
  if constexpr (N == 3) {
    order(0, 1), order(1, 2), order(0, 1);
  } else {
    order(0, 1), order(2, 3), order(0, 2), order(1, 3), order(1, 2);
  }
}

// The simplex of the grid that holds a colour: from the node below it, one step along each axis,
// that of the largest fraction first.
template <size_t N>
struct Simplex {
  static constexpr int kStrideBits = 16;

  uint32_t origin = 0;
  std::array<uint32_t, N> steps;  // each a fraction above the stride of its axis

  // The sum of `node(index)` over the corners, weighted to kWholeWeight in all.
  template <typename Node>
  [[gnu::always_inline]] uint64_t blend(Node node) const {
    uint64_t sum = 0;
    uint32_t index = origin;
    uint32_t weight = kWholeWeight;
#pragma GCC unroll 4
    for (const uint32_t step : steps) {
      const uint32_t fraction = step >> kStrideBits;
      sum += node(index) * (weight - fraction);
      index += step & ((1 << kStrideBits) - 1);
      weight = fraction;
    }
    return sum + node(index) * weight;
  }
};

}  // namespace

ColorGrid::ColorGrid(size_t num_components) : num_components_(num_components) {
  const uint32_t distance = node_distance(num_components);
  for (uint32_t sample = 0; sample < 256; ++sample) {
    const uint32_t node = std::min(sample, 254U) / distance;
    const uint32_t fraction = ((sample - node * distance) * kWholeWeight + distance / 2) / distance;
    positions_[sample] = {static_cast<uint16_t>(node), static_cast<uint16_t>(fraction)};
  }
  // Unlike a vector, calloc leaves untouched the pages that no colour reaches.
  const size_t count = axis_stride(num_components, num_components);
  nodes_.reset(static_cast<uint64_t*>(std::calloc(count, sizeof(uint64_t))));
  if (!nodes_) throw std::bad_alloc();
}

uint64_t ColorGrid::load(uint32_t index) const {
  return std::atomic_ref(nodes_.get()[index]).load(std::memory_order_relaxed);
}

// Threads that race for a node store the same value.
uint64_t ColorGrid::convert_node(uint32_t index, Exact exact) const {
  if (const uint64_t known = load(index)) return known;
  const uint32_t per_axis = nodes_per_axis(num_components_);
  std::array<uint8_t, kMaxComponents> samples;
  for (uint32_t axis = 0, rest = index; axis < num_components_; ++axis, rest /= per_axis) {
    samples[axis] = rest % per_axis * node_distance(num_components_);
  }
  std::array<uint8_t, 3> rgb;
  exact({samples.data(), num_components_}, rgb);
  const uint64_t node = kConverted | uint64_t{rgb[2]} << 32 | uint64_t{rgb[1]} << 16 | rgb[0];
  std::atomic_ref(nodes_.get()[index]).store(node, std::memory_order_relaxed);
  return node;
}

template <size_t N>
void ColorGrid::look_up(support::Bytes samples, uint8_t* rgb, Exact exact) const {
  for (size_t i = 0; i < samples.size(); i += N, rgb += 3) {
    const uint32_t index = N == 1 ? samples[i] : samples[i] | samples[i + 1] << 8;
    const uint64_t node = load(index);
    store(node != 0 ? node : convert_node(index, exact), rgb);
  }
}

template <size_t N>
void ColorGrid::interpolate(support::Bytes samples, uint8_t* rgb, Exact exact) const {
  uint64_t* const nodes = nodes_.get();
  uint64_t previous_color = ~uint64_t{0};
  uint64_t lanes = 0;
  for (size_t i = 0; i < samples.size(); i += N, rgb += 3) {
    uint32_t color = 0;
    std::memcpy(&color, &samples[i], N);
    if (color != previous_color) {
      Simplex<N> simplex;
#pragma GCC unroll 4
      for (size_t axis = 0; axis < N; ++axis) {
        const Position position = positions_[samples[i + axis]];
        simplex.origin += position.node * axis_stride(N, axis);
        simplex.steps[axis] = position.fraction << simplex.kStrideBits | axis_stride(N, axis);
      }
      sort_descending(simplex.steps);
      uint64_t sum = simplex.blend([nodes](uint32_t index) {
        return std::atomic_ref(nodes[index]).load(std::memory_order_relaxed);
      });
      // The last lane falls short if a corner that counts has not been converted.
      if (sum / kConverted != kWholeWeight) [[unlikely]] {
        sum = simplex.blend([&](uint32_t index) { return convert_node(index, exact); });
      }
      lanes = (sum + kHalves) >> 8;
      previous_color = color;
    }
    store(lanes, rgb);
  }
}

void ColorGrid::convert(support::Bytes samples, support::MutableBytes rgb, Exact exact) const {
  switch (num_components_) {
    case 1: return look_up<1>(samples, rgb.data(), exact);
    case 2: return look_up<2>(samples, rgb.data(), exact);
    case 3: return interpolate<3>(samples, rgb.data(), exact);
    default: return interpolate<4>(samples, rgb.data(), exact);
  }
}

}  // namespace pdf_interpret
