/*
 * Converts CIE-based colours to 8-bit sRGB. CalRGB goes from gamma-free components through XYZ,
 * white adaptation and black scaling to linear sRGB, either colour by colour or through a matrix
 * shaper built from the same map. Lab goes through XYZ under D50, while CalGray takes a shortcut
 * from luminance to lightness.
 */
#include "draw/pdf-interpret/color/cie.h"

#include <algorithm>
#include <cmath>

#include "base/support/checked.h"

namespace pdf_interpret {
namespace {

constexpr Triple kD50{0.9642f, 1, 0.8249f};
constexpr Triple kD65{0.95047f, 1, 1.08883f};
constexpr Triple kFlatWhite{1, 1, 1};

// This matrix and the next are inverses of each other up to rounding, so they can only change
// together.
constexpr Matrix3 kXyzToCones = {
    {{{0.8951f, 0.2664f, -0.1614f}, {-0.7502f, 1.7135f, 0.0367f}, {0.0389f, -0.0685f, 1.0296f}}}};
constexpr Matrix3 kConesToXyz = {{{{0.9869929f, -0.1470543f, 0.1599627f},
                                   {0.4323053f, 0.5183603f, 0.0492912f},
                                   {-0.0085287f, 0.0400428f, 0.9684867f}}}};
constexpr Matrix3 kD65XyzToSrgb = {{{{3.2404542f, -1.5371385f, -0.4985314f},
                                     {-0.969266f, 1.8760108f, 0.041556f},
                                     {0.0556434f, -0.2040259f, 1.0572252f}}}};

// The Bradford transform: how `xyz`, seen under one white, looks under another.
Triple adapt(const Triple& xyz, const Triple& from_white, const Triple& to_white) {
  const Triple from = kXyzToCones * from_white;
  const Triple to = kXyzToCones * to_white;
  Triple cones = kXyzToCones * xyz;
  // A colour equal to `from_white` comes out as `to_white`, because each cone response is scaled
  // by the ratio of the whites.
  for (size_t i = 0; i < 3; ++i) cones[i] *= to[i] / from[i];
  return kConesToXyz * cones;
}

float lightness_to_luminance(float lightness) {
  // The line meets the cube at 8, where both give about 0.00886. Negative input mirrors positive
  // input in either branch.
  if (std::abs(lightness) <= 8) return lightness * 0.0011070566f;
  const float root = (std::abs(lightness) + 16) / 116;
  return std::copysign(root * root * root, lightness);
}

float remove_gamma(float component, float gamma) {
  return std::pow(Interval{}.clamp(component), gamma);
}

// From components without their gamma to linear sRGB. The map is affine.
Triple to_linear_srgb(const CalRgb& space, const Triple& abc) {
  const auto& m = space.matrix;
  // The file order is by primary, so the matrix is transposed here: m[3] is the X of the second
  // primary and belongs in the first row.
  const Matrix3 to_xyz = {{{{m[0], m[3], m[6]}, {m[1], m[4], m[7]}, {m[2], m[5], m[8]}}}};
  Triple xyz = to_xyz * abc;
  if (space.white_point[0] != 1 || space.white_point[2] != 1) {
    xyz = adapt(xyz, space.white_point, kFlatWhite);
  }
  for (size_t i = 0; i < 3; ++i) {
    // Sends the black luminance to 0 and leaves 1 in place. For a luminance of 0.2 the scale is
    // 1.25, and 0.2 * 1.25 - 0.25 = 0. This relies on a white of 1 in all three coordinates, hence
    // the adaptation before it.
    const float scale = 1 / (1 - lightness_to_luminance(space.black_point[i]));
    xyz[i] = xyz[i] * scale + (1 - scale);
  }
  return kD65XyzToSrgb * adapt(xyz, kFlatWhite, kD65);
}

float lab_inverse_curve(float t) {
  // Both branches give 216/24389 at t = 6/29, so the curve has no jump.
  return t > 6.0f / 29 ? t * t * t : (108.0f / 841) * (t - 4.0f / 29);
}

}  // namespace

void CalGray::convert_f32(std::span<const float> components, support::MutableBytes rgb) const {
  for (size_t i = 0; i < components.size(); ++i) {
    const float luminance = white_point[1] * std::pow(components[i], gamma);
    // CIE lightness, 116 * cbrt(Y) - 16, times 2.55: a luminance of 1 gives 255, and negative
    // results saturate to 0.
    const float lightness = 295.8f * std::cbrt(luminance) - 40.8f;
    std::fill_n(&rgb[3 * i], 3, support::saturate_cast<uint8_t>(lightness + 0.5f));
  }
}

void CalRgb::convert_f32(std::span<const float> components, support::MutableBytes rgb) const {
  const SrgbEncoder& encoder = SrgbEncoder::instance();
  for (size_t i = 0; i < components.size(); i += 3) {
    Triple abc;
    for (size_t k = 0; k < 3; ++k) abc[k] = remove_gamma(components[i + k], gamma[k]);
    encoder.encode(to_linear_srgb(*this, abc), &rgb[i]);
  }
}

MatrixShaper CalRgb::matrix_shaper() const {
  // An affine map is settled by its values at black and at the three primaries. Gamma acts on each
  // channel alone, so the sum of three per-channel terms equals the full conversion before
  // encoding.
  const Triple black = to_linear_srgb(*this, {0, 0, 0});
  const std::array primaries = {to_linear_srgb(*this, {1, 0, 0}), to_linear_srgb(*this, {0, 1, 0}),
                                to_linear_srgb(*this, {0, 0, 1})};
  return MatrixShaper([&](size_t channel, float value) {
    const float amount = remove_gamma(value, gamma[channel]);
    Triple light;
    // Each channel carries a third of the black level.
    for (size_t i = 0; i < 3; ++i) {
      light[i] = (primaries[channel][i] - black[i]) * amount + black[i] / 3;
    }
    return light;
  });
}

void Lab::convert_f32(std::span<const float> components, support::MutableBytes rgb) const {
  const SrgbEncoder& encoder = SrgbEncoder::instance();
  for (size_t i = 0; i < components.size(); i += 3) {
    // Lab (50, 0, 0) gives 66/116 = 0.569 for x, y and z alike, hence a luminance of 0.569 cubed,
    // about 0.184, and a neutral grey.
    const float y = (kLightnessRange.clamp(components[i]) + 16) * (1.0f / 116);
    const float x = y + kChromaRange.clamp(components[i + 1]) * (1.0f / 500);
    const float z = y - kChromaRange.clamp(components[i + 2]) * (1.0f / 200);
    const Triple xyz{kD50[0] * lab_inverse_curve(x), lab_inverse_curve(y),
                     kD50[2] * lab_inverse_curve(z)};
    encoder.encode(kD50XyzToSrgb * xyz, &rgb[i]);
  }
}

}  // namespace pdf_interpret
