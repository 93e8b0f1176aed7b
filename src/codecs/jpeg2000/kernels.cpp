/*
 * Implements the sample loops once in Highway's portable vector operations, and picks the variant
 * for the processor at each call. The upper part is compiled anew for every enabled target, in a
 * namespace of its own; the lower part, compiled once, exports tables of these variants and wraps
 * them in the public functions. Loops go through for_each_vector, except the byte transposition,
 * so vectors and leftover single values share one body.
 */
#include "codecs/jpeg2000/kernels.h"

#include "base/support/disabled_targets.h"

#undef HWY_TARGET_INCLUDE
// foreach_target.h includes this path again for each further target, so it must follow the file if
// that is moved.
#define HWY_TARGET_INCLUDE "codecs/jpeg2000/kernels.cpp"
#include <hwy/foreach_target.h>
#include <hwy/highway.h>

#include "codecs/jpeg2000/lanes-inl.h"

// Functions up to HWY_AFTER_NAMESPACE are compiled with the instructions of the current target.
// The lambdas need HWY_ATTR besides, since they do not reliably inherit them.
HWY_BEFORE_NAMESPACE();
namespace tavorine_jpeg2000::kernels::HWY_NAMESPACE {
namespace {

using namespace tavorine_jpeg2000::HWY_NAMESPACE;

// The block is packed, `width` values to a row, while rows of the target lie `stride` floats
// apart. A block that is not empty needs a width above 0, or the loop would not advance, and a
// size that is a multiple of it.
void dequantize(std::span<const float> block, size_t width, bool reversible, float step,
                float* target, size_t stride) {
  for (size_t start = 0; start < block.size(); start += width, target += stride) {
    for_each_vector(width, [=](auto d, size_t i) HWY_ATTR {
      const auto value = hn::LoadU(d, block.data() + start + i);
      hn::StoreU(reversible ? hn::Trunc(value) : value * hn::Set(d, step), d, target + i);
    });
  }
}

void scale_and_offset(std::span<float> samples, float scale, float offset) {
  for_each_vector(samples.size(), [=](auto d, size_t i) HWY_ATTR {
    float* at = samples.data() + i;
    hn::StoreU(hn::MulAdd(hn::LoadU(d, at), hn::Set(d, scale), hn::Set(d, offset)), d, at);
  });
}

// Rows go in as luma, blue difference and red difference and come out as red, green and blue. Red
// 10, green 20 and blue 31 are coded as 20, 11 and -10: green is 20 - floor(1 / 4) = 20, red -10 +
// 20 = 10 and blue 11 + 20 = 31. The floor must round down for negative sums too, or the transform
// would lose its exactness.
void inverse_rct(const ThreeRows& rows, size_t count) {
  for_each_vector(count, [rows](auto d, size_t i) HWY_ATTR {
    const auto blue_difference = hn::LoadU(d, rows[1] + i);
    const auto red_difference = hn::LoadU(d, rows[2] + i);
    const auto green = hn::LoadU(d, rows[0] + i) -
                       hn::Floor((blue_difference + red_difference) * hn::Set(d, 0.25f));
    hn::StoreU(red_difference + green, d, rows[0] + i);
    hn::StoreU(green, d, rows[1] + i);
    hn::StoreU(blue_difference + green, d, rows[2] + i);
  });
}

// `finish(tag, value)` has the last word on each result.
template <typename Finish>
HWY_INLINE void convert_ycbcr(const ThreeRows& rows, size_t count, float middle, Finish finish) {
  for_each_vector(count, [=](auto d, size_t i) HWY_ATTR {
    const auto y = hn::LoadU(d, rows[0] + i);
    const auto cb = hn::LoadU(d, rows[1] + i) - hn::Set(d, middle);
    const auto cr = hn::LoadU(d, rows[2] + i) - hn::Set(d, middle);
    // NegMulAdd(a, b, c) is c - a * b, so both chroma shares are taken from y. All three rows are
    // loaded before the first store, as the results overwrite them.
    const auto green =
        hn::NegMulAdd(hn::Set(d, 0.714136f), cr, hn::NegMulAdd(hn::Set(d, 0.344136f), cb, y));
    hn::StoreU(finish(d, hn::MulAdd(hn::Set(d, 1.402f), cr, y)), d, rows[0] + i);
    hn::StoreU(finish(d, green), d, rows[1] + i);
    hn::StoreU(finish(d, hn::MulAdd(hn::Set(d, 1.772f), cb, y)), d, rows[2] + i);
  });
}

void inverse_ict(const ThreeRows& rows, size_t count) {
  convert_ycbcr(rows, count, 0, [](auto, auto value) HWY_ATTR { return value; });
}

void ycbcr_to_rgb(const ThreeRows& rows, size_t count, float middle, float max) {
  convert_ycbcr(rows, count, middle, [max](auto d, auto value) HWY_ATTR {
    const auto top = hn::Set(d, max);
    // The comparison fails for NaN, which therefore becomes `max`.
    return hn::IfThenElse(value < top, hn::Max(value, hn::Zero(d)), top);
  });
}

void to_bytes(std::span<const float> samples, float max, uint8_t* bytes) {
  for_each_vector(samples.size(), [=](auto d, size_t i) HWY_ATTR {
    const hn::Rebind<int32_t, decltype(d)> integers;
    const hn::Rebind<uint8_t, decltype(d)> narrow;
    auto value = hn::LoadU(d, samples.data() + i);
    // With a `max` of 1023, a sample of 512 becomes 127.625 and ends as 128.
    if (max != 255) value = value / hn::Set(d, max) * hn::Set(d, 255);
    // A NaN fails the comparison and turns to zero here, before the conversion to integers.
    value = hn::Min(hn::IfThenElseZero(value > hn::Zero(d), value), hn::Set(d, 255));
    const auto rounded = hn::ConvertTo(integers, value + hn::Set(d, kJustUnderHalf));
    hn::StoreU(hn::DemoteTo(narrow, rounded), narrow, bytes + i);
  });
}

// With a constant number of channels the compiler makes vector shuffles of this.
HWY_INLINE void transpose(const uint8_t* HWY_RESTRICT rows, size_t count, size_t channels,
                          uint8_t* HWY_RESTRICT pixels) {
  // Two pixels of three channels go from R0 R1 G0 G1 B0 B1 to R0 G0 B0 R1 G1 B1.
  for (size_t i = 0; i < count; ++i) {
    for (size_t c = 0; c < channels; ++c) pixels[i * channels + c] = rows[c * count + i];
  }
}

void interleave_bytes(const uint8_t* rows, size_t count, size_t channels, uint8_t* pixels) {
  // The cases differ only in handing a constant to the inlined loop; the default gives the same
  // layout for any other number.
  switch (channels) {
    case 1: return transpose(rows, count, 1, pixels);
    case 2: return transpose(rows, count, 2, pixels);
    case 3: return transpose(rows, count, 3, pixels);
    case 4: return transpose(rows, count, 4, pixels);
    default: return transpose(rows, count, channels, pixels);
  }
}

}  // namespace
}  // namespace tavorine_jpeg2000::kernels::HWY_NAMESPACE
HWY_AFTER_NAMESPACE();

#if HWY_ONCE
namespace tavorine_jpeg2000::kernels {

// Each export makes a table of the variants of one function, from which HWY_DYNAMIC_DISPATCH picks
// by what the processor supports.
HWY_EXPORT(dequantize);
HWY_EXPORT(scale_and_offset);
HWY_EXPORT(inverse_rct);
HWY_EXPORT(inverse_ict);
HWY_EXPORT(ycbcr_to_rgb);
HWY_EXPORT(to_bytes);
HWY_EXPORT(interleave_bytes);

void dequantize(std::span<const float> block, size_t width, bool reversible, float step,
                float* target, size_t stride) {
  HWY_DYNAMIC_DISPATCH(dequantize)(block, width, reversible, step, target, stride);
}

void scale_and_offset(std::span<float> samples, float scale, float offset) {
  HWY_DYNAMIC_DISPATCH(scale_and_offset)(samples, scale, offset);
}

void inverse_rct(const ThreeRows& rows, size_t count) {
  HWY_DYNAMIC_DISPATCH(inverse_rct)(rows, count);
}

void inverse_ict(const ThreeRows& rows, size_t count) {
  HWY_DYNAMIC_DISPATCH(inverse_ict)(rows, count);
}

void ycbcr_to_rgb(const ThreeRows& rows, size_t count, float middle, float max) {
  HWY_DYNAMIC_DISPATCH(ycbcr_to_rgb)(rows, count, middle, max);
}

void to_bytes(std::span<const float> samples, float max, uint8_t* bytes) {
  HWY_DYNAMIC_DISPATCH(to_bytes)(samples, max, bytes);
}

void interleave_bytes(const uint8_t* rows, size_t count, size_t channels, uint8_t* pixels) {
  HWY_DYNAMIC_DISPATCH(interleave_bytes)(rows, count, channels, pixels);
}

}  // namespace tavorine_jpeg2000::kernels
#endif
