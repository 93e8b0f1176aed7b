// The loops over rows of samples, compiled for AVX2, SSE4 and portably, and chosen at run time.
// Results of the first may differ in the last bit, since it fuses multiplications and additions.
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace tavorine_jpeg2000::kernels {

// Added before truncation, it rounds to the nearest integer with halves away from zero.
inline constexpr float kJustUnderHalf = 0.49999997f;

using ThreeRows = std::array<float*, 3>;

// Moves the rows of a code-block into its sub-band, multiplied by `step`, or with their fractions
// dropped if the transform is reversible.
void dequantize(std::span<const float> block, size_t width, bool reversible, float step,
                float* target, size_t stride);

void scale_and_offset(std::span<float> samples, float scale, float offset);

// The inverse component transforms of T.800, Annex G, in place.
void inverse_rct(const ThreeRows& rows, size_t count);
void inverse_ict(const ThreeRows& rows, size_t count);

// As inverse_ict, for chroma centred on `middle`; the results lie in 0 to `max`.
void ycbcr_to_rgb(const ThreeRows& rows, size_t count, float middle, float max);

// Maps 0 to `max` onto 0 to 255, rounded and clamped. NaN gives 0.
void to_bytes(std::span<const float> samples, float max, uint8_t* bytes);

// From `channels` consecutive rows of `count` bytes to `count` pixels.
void interleave_bytes(const uint8_t* rows, size_t count, size_t channels, uint8_t* pixels);

}  // namespace tavorine_jpeg2000::kernels
