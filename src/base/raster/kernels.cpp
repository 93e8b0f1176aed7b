#include "base/raster/kernels.h"

// Rows are too short, or too bound by memory, for wider vectors to pay.
#define HWY_DISABLED_TARGETS (HWY_AVX3 | HWY_AVX3_DL | HWY_SSSE3)
#undef HWY_TARGET_INCLUDE
#define HWY_TARGET_INCLUDE "base/raster/kernels.cpp"
#include <hwy/foreach_target.h>
#include <hwy/highway.h>

HWY_BEFORE_NAMESPACE();
namespace raster::HWY_NAMESPACE {
namespace {

namespace hn = hwy::HWY_NAMESPACE;

using PixelTag = hn::CappedTag<Pixel, kPixelsPerStep>;
using Pixels = hn::Vec<PixelTag>;
constexpr PixelTag kPixels;

// As raster::scale, with each channel in a lane of 16 bits.
HWY_INLINE Pixels scale_all(Pixels pixels, Pixels factors) {
#if HWY_TARGET == HWY_SCALAR  // whose single lane cannot be split
  return hn::Set(kPixels, scale(hn::GetLane(pixels), hn::GetLane(factors)));
#else
  const hn::Repartition<uint16_t, PixelTag> halves;
  const auto pairs = hn::BitCast(halves, pixels);
  const auto twice = hn::BitCast(halves, hn::Or(factors, hn::ShiftLeft<16>(factors)));
  const auto product = [&](auto channels) HWY_ATTR {
    return hn::MulHigh(channels * twice + hn::Set(halves, 128), hn::Set(halves, 257));
  };
  const auto even = product(hn::And(pairs, hn::Set(halves, 0xFF)));
  const auto odd = product(hn::ShiftRight<8>(pairs));
  return hn::BitCast(kPixels, hn::Or(even, hn::ShiftLeft<8>(odd)));
#endif
}

HWY_INLINE void paint_over(Pixel* target, Pixels source) {
  const Pixels showing = hn::ShiftRight<24>(hn::Not(source));
  hn::StoreU(source + scale_all(hn::LoadU(kPixels, target), showing), kPixels, target);
}

HWY_INLINE Pixels load_coverage(const uint8_t* coverage) {
  return hn::PromoteTo(kPixels, hn::LoadU(hn::Rebind<uint8_t, PixelTag>(), coverage));
}

HWY_INLINE void paint_covered(Pixel* row, size_t size, Pixel color, const uint8_t* coverage) {
  const size_t step = hn::Lanes(kPixels);
  size_t i = 0;
  for (; i + step <= size; i += step) {
    paint_over(row + i, scale_all(hn::Set(kPixels, color), load_coverage(coverage + i)));
  }
  for (; i < size; ++i) row[i] = over(scale(color, coverage[i]), row[i]);
}

void paint_row(std::span<Pixel> row, Pixel color, const uint8_t* coverage) {
  if (coverage != nullptr) return paint_covered(row.data(), row.size(), color, coverage);
  const size_t step = hn::Lanes(kPixels);
  const Pixels source = hn::Set(kPixels, color);
  size_t i = 0;
  if (alpha_of(color) == 255) {
    for (; i + step <= row.size(); i += step) hn::StoreU(source, kPixels, &row[i]);
  } else {
    for (; i + step <= row.size(); i += step) paint_over(&row[i], source);
  }
  for (; i < row.size(); ++i) row[i] = over(color, row[i]);
}

void paint_area(const Pixmap& target, const Area& area, Pixel color, const Coverage& coverage) {
  Pixel* const first_row = target.at(area.x0, area.y0);
  const uint8_t* const first_covers = coverage.at(area.x0, area.y0);
  const size_t row_stride = target.width();
  const size_t cover_stride = coverage.width();
  const size_t width = area.width();
  for (size_t y = 0, height = area.height(); y < height; ++y) {
    paint_covered(first_row + y * row_stride, width, color, first_covers + y * cover_stride);
  }
}

void composite_row(std::span<Pixel> row, const Pixel* source, const uint8_t* coverage) {
  const size_t step = hn::Lanes(kPixels);
  size_t i = 0;
  for (; i + step <= row.size(); i += step) {
    const Pixels pixels = hn::LoadU(kPixels, source + i);
    paint_over(&row[i], coverage ? scale_all(pixels, load_coverage(coverage + i)) : pixels);
  }
  for (; i < row.size(); ++i) {
    row[i] = over(coverage ? scale(source[i], coverage[i]) : source[i], row[i]);
  }
}

void mix_row(std::span<Pixel> row, const Pixel* source, const uint8_t* shares) {
  const size_t step = hn::Lanes(kPixels);
  size_t i = 0;
  for (; i + step <= row.size(); i += step) {
    const Pixels share = load_coverage(shares + i);
    const Pixels kept = scale_all(hn::LoadU(kPixels, &row[i]), hn::Set(kPixels, 255) - share);
    hn::StoreU(kept + scale_all(hn::LoadU(kPixels, source + i), share), kPixels, &row[i]);
  }
  for (; i < row.size(); ++i) row[i] = scale(row[i], 255 - shares[i]) + scale(source[i], shares[i]);
}

void scale_row(std::span<Pixel> row, const uint8_t* factors) {
  const size_t step = hn::Lanes(kPixels);
  size_t i = 0;
  for (; i + step <= row.size(); i += step) {
    const Pixels pixels = hn::LoadU(kPixels, &row[i]);
    hn::StoreU(scale_all(pixels, load_coverage(factors + i)), kPixels, &row[i]);
  }
  for (; i < row.size(); ++i) row[i] = scale(row[i], factors[i]);
}

void widen_row(std::span<Pixel> row, const uint8_t* rgb) {
  const hn::CappedTag<uint8_t, 16> bytes;
  const size_t step = hn::Lanes(bytes);
  size_t i = 0;
  for (; i + step <= row.size(); i += step) {
    hn::Vec<decltype(bytes)> red, green, blue;
    hn::LoadInterleaved3(bytes, rgb + 3 * i, red, green, blue);
    hn::StoreInterleaved4(red, green, blue, hn::Set(bytes, 255), bytes,
                          reinterpret_cast<uint8_t*>(&row[i]));
  }
  for (; i < row.size(); ++i) row[i] = premultiply(rgb[3 * i], rgb[3 * i + 1], rgb[3 * i + 2]);
}

using WordTag = hn::ScalableTag<uint16_t>;
constexpr WordTag kWords;
constexpr hn::Rebind<uint8_t, WordTag> kWordBytes;

HWY_INLINE hn::Vec<WordTag> load_widened(const uint8_t* bytes) {
  return hn::PromoteTo(kWords, hn::LoadU(kWordBytes, bytes));
}

void multiply_row(std::span<uint8_t> row, const uint8_t* factors) {
  const size_t step = hn::Lanes(kWords);
  size_t i = 0;
  for (; i + step <= row.size(); i += step) {
    const auto rounded = load_widened(&row[i]) * load_widened(factors + i) + hn::Set(kWords, 128);
    const auto product = hn::ShiftRight<8>(rounded + hn::ShiftRight<8>(rounded));
    const hn::RebindToSigned<WordTag> signed_words;
    hn::StoreU(hn::DemoteTo(kWordBytes, hn::BitCast(signed_words, product)), kWordBytes, &row[i]);
  }
  for (; i < row.size(); ++i) row[i] = multiply(row[i], factors[i]);
}

void accumulate_row(std::span<uint16_t> sums, const uint8_t* row, RowTerm term) {
  constexpr uint16_t kRounding = 128;
  const size_t step = hn::Lanes(kWords);
  size_t i = 0;
  for (; i + step <= sums.size(); i += step) {
    const auto before = term.is_first ? hn::Set(kWords, kRounding) : hn::LoadU(kWords, &sums[i]);
    const auto sum = before + load_widened(row + i) * hn::Set(kWords, term.weight);
    hn::StoreU(term.is_last ? hn::ShiftRight<8>(sum) : sum, kWords, &sums[i]);
  }
  for (; i < sums.size(); ++i) {
    sums[i] = ((term.is_first ? kRounding : sums[i]) + row[i] * term.weight) >> (8 * term.is_last);
  }
}

}  // namespace
}  // namespace raster::HWY_NAMESPACE
HWY_AFTER_NAMESPACE();

#if HWY_ONCE
namespace raster {

HWY_EXPORT(paint_row);
HWY_EXPORT(paint_area);
HWY_EXPORT(composite_row);
HWY_EXPORT(mix_row);
HWY_EXPORT(multiply_row);
HWY_EXPORT(scale_row);
HWY_EXPORT(widen_row);
HWY_EXPORT(accumulate_row);

void paint_row(std::span<Pixel> row, Pixel color, const uint8_t* coverage) {
  HWY_DYNAMIC_DISPATCH(paint_row)(row, color, coverage);
}

void paint_area(const Pixmap& target, const Area& area, Pixel color, const Coverage& coverage) {
  HWY_DYNAMIC_DISPATCH(paint_area)(target, area, color, coverage);
}

void composite_row(std::span<Pixel> row, const Pixel* source, const uint8_t* coverage) {
  HWY_DYNAMIC_DISPATCH(composite_row)(row, source, coverage);
}

void mix_row(std::span<Pixel> row, const Pixel* source, const uint8_t* shares) {
  HWY_DYNAMIC_DISPATCH(mix_row)(row, source, shares);
}

void multiply_row(std::span<uint8_t> row, const uint8_t* factors) {
  HWY_DYNAMIC_DISPATCH(multiply_row)(row, factors);
}

void scale_row(std::span<Pixel> row, const uint8_t* factors) {
  HWY_DYNAMIC_DISPATCH(scale_row)(row, factors);
}

void widen_row(std::span<Pixel> row, const uint8_t* rgb) {
  HWY_DYNAMIC_DISPATCH(widen_row)(row, rgb);
}

void accumulate_row(std::span<uint16_t> sums, const uint8_t* row, RowTerm term) {
  HWY_DYNAMIC_DISPATCH(accumulate_row)(sums, row, term);
}

}  // namespace raster
#endif
