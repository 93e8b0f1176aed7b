// What lies behind a ColorSpace that is not a device space.
#pragma once

#include <array>
#include <memory>
#include <variant>
#include <vector>

#include "base/support/once.h"
#include "draw/pdf-interpret/color/cie.h"
#include "draw/pdf-interpret/color/color_grid.h"
#include "draw/pdf-interpret/color/color_space.h"
#include "draw/pdf-interpret/color/icc_profile.h"
#include "draw/pdf-interpret/function/function.h"

namespace pdf_interpret {

struct Indexed {
  support::ByteVector palette;  // already converted: three bytes for each of at least one colour

  void convert_f32(std::span<const float> components, support::MutableBytes rgb) const;
};

// A Separation or DeviceN space.
struct Tinted {
  ColorSpace alternate;
  Function tint_transform;
  uint8_t num_colorants = 1;
  bool is_none = false;

  void convert_f32(std::span<const float> components, support::MutableBytes rgb) const;
};

struct ColorSpaceType {
  using Model = std::variant<Indexed, ICCProfile, CalGray, CalRgb, Lab, Tinted>;

  explicit ColorSpaceType(Model model);

  Model model;
  // Never given twice, unlike an address, so remembered colours can outlive their space.
  uint64_t serial_number;

  // For 8-bit samples: the first if the model allows it (else null), otherwise the second.
  support::Once<std::unique_ptr<const MatrixShaper>> matrix_shaper;
  support::Once<std::unique_ptr<const ColorGrid>> grid;
};

}  // namespace pdf_interpret
