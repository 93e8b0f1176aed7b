#pragma once

#include <cstdint>

#include "base/geometry/affine.h"

namespace geometry {

// Turns a box at the origin counter-clockwise, which gives it this size, and moves it back there.
constexpr Affine quarter_turns(int64_t turns, double width, double height) {
  switch (turns & 3) {
    case 1: return {0, 1, -1, 0, width, 0};
    case 2: return {-1, 0, 0, -1, width, height};
    case 3: return {0, -1, 1, 0, 0, height};
    default: return {};
  }
}

}  // namespace geometry
