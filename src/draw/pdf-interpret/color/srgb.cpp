#include "draw/pdf-interpret/color/srgb.h"

#include <algorithm>
#include <cmath>

namespace pdf_interpret {
namespace {

float to_linear(float encoded) {
  return encoded <= 0.04045f ? encoded / 12.92f : std::pow((encoded + 0.055f) / 1.055f, 2.4f);
}

}  // namespace

const SrgbEncoder& SrgbEncoder::instance() {
  static const SrgbEncoder encoder;
  return encoder;
}

// Finding where each byte ends takes 255 powers instead of one for every entry.
SrgbEncoder::SrgbEncoder() {
  auto next = table_.begin();
  for (int byte = 0; byte < 255; ++byte) {
    const float limit = to_linear((static_cast<float>(byte) + 0.5f) / 255);
    const auto end = table_.begin() + static_cast<int>(std::ceil(limit * kSteps));
    std::fill(next, end, byte);
    next = end;
  }
  std::fill(next, table_.end(), 255);
}

}  // namespace pdf_interpret
