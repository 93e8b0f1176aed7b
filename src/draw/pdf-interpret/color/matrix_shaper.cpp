#include "draw/pdf-interpret/color/matrix_shaper.h"

#include <algorithm>
#include <cmath>

namespace pdf_interpret {
namespace {

constexpr int kFractionBits = 4;
constexpr int32_t kFullLight = SrgbEncoder::kSteps << kFractionBits;

int32_t to_fixed(float light) {
  // Any three of these can be added without overflow.
  constexpr Interval kLimits{-1000, 1000};
  return static_cast<int32_t>(std::lrint(kLimits.clamp(light) * kFullLight));
}

}  // namespace

MatrixShaper::MatrixShaper(support::FunctionRef<Triple(size_t, float)> light) {
  for (size_t channel = 0; channel < 3; ++channel) {
    for (size_t sample = 0; sample < 256; ++sample) {
      const auto [r, g, b] = light(channel, static_cast<float>(sample) / 255);
      light_[channel][sample] = Light{to_fixed(r), to_fixed(g), to_fixed(b), 0};
    }
  }
  is_srgb_ = is_close_to_srgb();
}

// The many editions of the sRGB profile differ in their rounding. Where that moves no shade of a
// primary by more than one, converting is copying.
bool MatrixShaper::is_close_to_srgb() const {
  std::array<uint8_t, 3 * 256> ramp;
  std::array<uint8_t, 3 * 256> converted;
  for (size_t channel = 0; channel < 3; ++channel) {
    ramp.fill(0);
    for (size_t shade = 0; shade < 256; ++shade) ramp[3 * shade + channel] = shade;
    convert(ramp, converted);
    const auto close = [](int a, int b) { return std::abs(a - b) <= 1; };
    if (!std::ranges::equal(ramp, converted, close)) return false;
  }
  return true;
}

void MatrixShaper::convert(support::Bytes samples, support::MutableBytes rgb) const {
  if (is_srgb_) {
    std::ranges::copy(samples, rgb.begin());
    return;
  }
  const SrgbEncoder& encoder = SrgbEncoder::instance();
  for (size_t i = 0; i + 3 <= samples.size(); i += 3) {
    Light sum = light_[0][samples[i]] + light_[1][samples[i + 1]] + light_[2][samples[i + 2]];
    sum = (sum + (1 << (kFractionBits - 1))) >> kFractionBits;
    sum &= sum > 0;
    sum = sum < SrgbEncoder::kSteps ? sum : SrgbEncoder::kSteps;
    rgb[i] = encoder.at_step(sum[0]);
    rgb[i + 1] = encoder.at_step(sum[1]);
    rgb[i + 2] = encoder.at_step(sum[2]);
  }
}

}  // namespace pdf_interpret
