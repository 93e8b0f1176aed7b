// How the neighbours of a coefficient choose the context of its decisions (ITU-T T.800, D.3).
#pragma once

#include "codecs/jpeg2000/j2c/mq_decoder.h"
#include "codecs/jpeg2000/j2c/tile.h"

namespace tavorine_jpeg2000::j2c {

// Nine contexts for significance come first, then five for signs and three for refinement.
inline constexpr size_t kFirstSignContext = 9;
inline constexpr size_t kFirstRefinementContext = 14;
inline constexpr size_t kRunContext = 17;
inline constexpr size_t kUniformContext = 18;

using BlockContexts = std::array<MqContext, 19>;

// Table D.7.
inline constexpr BlockContexts kInitialContexts = [] {
  BlockContexts contexts{};
  contexts.fill(mq_context(0));
  contexts[0] = mq_context(4);
  contexts[kRunContext] = mq_context(3);
  contexts[kUniformContext] = mq_context(46);
  return contexts;
}();

// A window has a bit for each coefficient of a 3 x 3 square, row by row from the top left.
namespace window {
inline constexpr unsigned kAbove = 1 << 1, kLeft = 1 << 3, kCenter = 1 << 4, kRight = 1 << 5,
                          kBelow = 1 << 7;
inline constexpr unsigned kAll = 0x1FF;
inline constexpr unsigned kSides = kAbove | kLeft | kRight | kBelow;
inline constexpr unsigned kNeighbors = kAll & ~kCenter;
}  // namespace window

// Table D.1.
constexpr uint8_t significance_context(Orientation orientation, unsigned significant) {
  int horizontal = std::popcount(significant & (window::kLeft | window::kRight));
  int vertical = std::popcount(significant & (window::kAbove | window::kBelow));
  const int diagonal = std::popcount(significant & window::kNeighbors & ~window::kSides);
  if (orientation == Orientation::HH) {
    const int sides = horizontal + vertical;
    if (diagonal >= 3) return 8;
    return diagonal == 2 ? 6 + std::min(sides, 1) : 3 * diagonal + std::min(sides, 2);
  }
  if (orientation == Orientation::HL) std::swap(horizontal, vertical);
  if (horizontal == 2) return 8;
  if (horizontal == 1) return vertical > 0 ? 7 : 5 + std::min(diagonal, 1);
  return vertical > 0 ? 2 + vertical : std::min(diagonal, 2);
}

// By orientation and by the window of significant coefficients.
inline constexpr auto kSignificanceContexts = [] {
  std::array<std::array<uint8_t, window::kAll + 1>, 4> table{};
  for (size_t orientation = 0; orientation < table.size(); ++orientation) {
    for (unsigned i = 0; i <= window::kAll; ++i) {
      table[orientation][i] = significance_context(static_cast<Orientation>(orientation), i);
    }
  }
  return table;
}();

struct SignContext {
  uint8_t context;
  uint8_t flip;  // 1 if the decision is the opposite of the sign
};

// Tables D.2 and D.3, by the sides of a window: the bit of each that is significant, and the bit
// below that if it is negative.
inline constexpr auto kSignContexts = [] {
  std::array<SignContext, 256> table{};
  for (unsigned i = 0; i < table.size(); ++i) {
    const auto sign = [i](unsigned side) { return (i & side) == 0 ? 0 : (i & side >> 1) ? -1 : 1; };
    const int horizontal = std::clamp(sign(window::kLeft) + sign(window::kRight), -1, 1);
    const int vertical = std::clamp(sign(window::kAbove) + sign(window::kBelow), -1, 1);
    const int both = 3 * horizontal + vertical;
    table[i] = {static_cast<uint8_t>(kFirstSignContext + (both < 0 ? -both : both)), both < 0};
  }
  return table;
}();

}  // namespace tavorine_jpeg2000::j2c
