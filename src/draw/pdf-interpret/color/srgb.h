// The last steps of every conversion from CIE coordinates.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "draw/pdf-interpret/function/components.h"

namespace pdf_interpret {

using Triple = std::array<float, 3>;

struct Matrix3 {
  std::array<Triple, 3> rows;

  friend constexpr Triple operator*(const Matrix3& m, const Triple& v) {
    const auto dot = [&](const Triple& row) {
      return row[0] * v[0] + row[1] * v[1] + row[2] * v[2];
    };
    return {dot(m.rows[0]), dot(m.rows[1]), dot(m.rows[2])};
  }
};

// From the connection space of ICC profiles to linear sRGB.
inline constexpr Matrix3 kD50XyzToSrgb = {{{{3.134186f, -1.617209f, -0.490694f},
                                            {-0.978749f, 1.916130f, 0.033433f},
                                            {0.071964f, -0.228994f, 1.405754f}}}};

// Turns linear light into the bytes of sRGB.
class SrgbEncoder {
 public:
  // Fine enough that neighbouring entries are a fifth of a byte apart at the steepest.
  static constexpr int kSteps = 16384;

  static const SrgbEncoder& instance();

  uint8_t at_step(int step) const { return table_[step]; }

  void encode(const Triple& linear, uint8_t* rgb) const {
    for (size_t i = 0; i < 3; ++i) {
      rgb[i] = at_step(static_cast<int>(Interval{}.clamp(linear[i]) * kSteps + 0.5f));
    }
  }

 private:
  SrgbEncoder();

  std::array<uint8_t, kSteps + 1> table_;
};

}  // namespace pdf_interpret
