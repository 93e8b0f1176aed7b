#pragma once

#include <array>
#include <cstdint>

#include "base/support/bytes.h"
#include "base/support/functional.h"
#include "draw/pdf-interpret/color/srgb.h"

namespace pdf_interpret {

// Converts 8-bit samples of a space whose three primaries add up in linear light, as those of
// CalRGB and of nearly all RGB profiles do. Immutable.
class MatrixShaper {
 public:
  // `light(channel, value)` is what one component, from 0 to 1, contributes in linear sRGB.
  explicit MatrixShaper(support::FunctionRef<Triple(size_t, float)> light);

  // `rgb` is as long as `samples`.
  void convert(support::Bytes samples, support::MutableBytes rgb) const;

 private:
  bool is_close_to_srgb() const;

  // In sixteenths of the encoder's steps. The fourth lane only fills the vector.
  using Light = int32_t __attribute__((vector_size(16)));

  std::array<std::array<Light, 256>, 3> light_;
  bool is_srgb_ = false;
};

}  // namespace pdf_interpret
