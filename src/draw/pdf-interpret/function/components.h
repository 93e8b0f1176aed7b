#pragma once

#include "base/support/small_vector.h"

namespace pdf_interpret {

// The components of a colour, or the outputs of a function.
using Components = support::SmallVector<float, 4>;

// One pair of a Domain, Range, Encode or Decode array. `min` may lie above `max`.
struct Interval {
  float min = 0;
  float max = 1;

  friend constexpr bool operator==(Interval, Interval) = default;

  // NaN becomes `max`; a reversed interval always gives `min`.
  constexpr float clamp(float value) const {
    const float capped = value < max ? value : max;
    return capped > min ? capped : min;
  }

  // The value that `part` has in this interval when `whole` stands for `max`.
  constexpr float at(float part, float whole = 1) const { return (max - min) * part / whole + min; }
  // The reverse: 0 for `min` and 1 for `max`.
  constexpr float fraction_of(float value) const { return (value - min) / (max - min); }
};

using Intervals = support::SmallVector<Interval, 4>;

}  // namespace pdf_interpret
