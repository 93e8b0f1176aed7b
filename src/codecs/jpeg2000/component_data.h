#pragma once

#include <cstdint>
#include <vector>

namespace tavorine_jpeg2000 {

// One decoded plane, of some area of the output, row by row.
struct ComponentData {
  // The nominal range of samples starts at 0 and ends here. Lossy coding may overshoot it.
  float max_value() const { return static_cast<float>(UINT64_MAX >> (64 - bit_depth)); }
  float mid_value() const { return static_cast<float>(uint64_t{1} << (bit_depth - 1)); }

  std::vector<float> samples;
  uint8_t bit_depth = 8;
};

}  // namespace tavorine_jpeg2000
