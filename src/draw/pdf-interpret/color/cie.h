// The CIE-based colour spaces that are given by formulas (ISO 32000-1, 8.6.5). Each `convert_f32`
// takes buffers that hold the same number of colours.
#pragma once

#include <array>
#include <span>

#include "base/support/bytes.h"
#include "draw/pdf-interpret/color/matrix_shaper.h"
#include "draw/pdf-interpret/color/srgb.h"
#include "draw/pdf-interpret/function/components.h"

namespace pdf_interpret {

struct CalGray {
  Triple white_point{1, 1, 1};
  float gamma = 1;

  void convert_f32(std::span<const float> components, support::MutableBytes rgb) const;
};

struct CalRgb {
  Triple white_point{1, 1, 1};
  Triple black_point{0, 0, 0};
  std::array<float, 9> matrix{1, 0, 0, 0, 1, 0, 0, 0, 1};  // X, Y, Z of each primary in turn
  Triple gamma{1, 1, 1};

  void convert_f32(std::span<const float> components, support::MutableBytes rgb) const;
  MatrixShaper matrix_shaper() const;
};

// Colours are relative to the space's white, which becomes the white of sRGB whatever it is.
struct Lab {
  // What samples stand for; a colour may lie outside.
  Interval a_range{-100, 100};
  Interval b_range{-100, 100};

  void convert_f32(std::span<const float> components, support::MutableBytes rgb) const;
};

// The values that ICC profiles can encode.
inline constexpr Interval kLightnessRange{0, 100};
inline constexpr Interval kChromaRange{-128, 127};

}  // namespace pdf_interpret
