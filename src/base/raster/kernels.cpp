/*
 * Blends rows of premultiplied pixels, adds up coverage and averages samples, with vector
 * instructions chosen at run time. The part before the exports is compiled once for each
 * instruction set, and the functions after them pass each call on to the variant that suits the
 * processor. The painting kernels rest on mix_all, scale_all and paint_over, which handle one
 * vector of pixels. Apart from add_up, the loops take whole vectors while they fit and finish in
 * scalar code, so a change to the arithmetic of one half needs the same change in the other.
 */
#include "base/raster/kernels.h"

#include "base/support/disabled_targets.h"

#undef HWY_TARGET_INCLUDE
// foreach_target.h includes this file again for each target by this path, so the path must follow
// the file if it moves, and the file can have no include guard.
#define HWY_TARGET_INCLUDE "base/raster/kernels.cpp"
#include <hwy/foreach_target.h>
#include <hwy/highway.h>

HWY_BEFORE_NAMESPACE();
namespace raster::HWY_NAMESPACE {
namespace {

namespace hn = hwy::HWY_NAMESPACE;

using PixelTag = hn::CappedTag<Pixel, kPixelsPerStep>;
using Pixels = hn::Vec<PixelTag>;
// A vector has at most kPixelsPerStep lanes but may have fewer, so the loops step by Lanes() and
// not by the constant.
constexpr PixelTag kPixels;

// As raster::mix and raster::scale.
#if HWY_TARGET == HWY_SCALAR  // whose single lane cannot be split
HWY_INLINE Pixels mix_all(Pixels from, Pixels to, Pixels shares) {
  return hn::Set(kPixels, mix(hn::GetLane(from), hn::GetLane(to), hn::GetLane(shares)));
}

HWY_INLINE Pixels scale_all(Pixels pixels, Pixels factors) {
  // Mixing from all zeros leaves just the share of `pixels`.
  return mix_all(hn::Zero(kPixels), pixels, factors);
}
#else
// Calls `weigh` for the even channels and for the odd ones, each in a lane of 16 bits, and divides
// what it gives by 255.
template <typename Weigh>
HWY_INLINE Pixels by_halves(Pixels factors, Weigh weigh) {
  const hn::Repartition<uint16_t, PixelTag> halves;
  // A factor of 0x80 becomes 0x00800080, so both 16-bit halves of a pixel meet the same factor.
  // This needs factors of at most 255 in the 32-bit lanes.
  const auto twice = hn::BitCast(halves, hn::Or(factors, hn::ShiftLeft<16>(factors)));
  // Lambdas do not take on the target attributes of the function around them, hence HWY_ATTR on
  // each.
  const auto divide = [&](auto sum) HWY_ATTR {
    // Rounds to the nearest without a division, as 257 / 65536 is close to 1 / 255. For 200 * 128
    // = 25600 it takes 25728 * 257 >> 16 = 100. A sum may reach 255 * 255 = 65025, which with 128
    // added still fits 16 bits.
    return hn::MulHigh(sum + hn::Set(halves, 128), hn::Set(halves, 257));
  };
  const auto even = [=](Pixels pixels) HWY_ATTR {
    return hn::And(hn::BitCast(halves, pixels), hn::Set(halves, 0xFF));
  };
  const auto odd = [=](Pixels pixels)
                       HWY_ATTR { return hn::ShiftRight<8>(hn::BitCast(halves, pixels)); };
  // The odd channels were moved down to be multiplied and go back up here. No quotient exceeds
  // 255, so the halves do not overlap.
  return hn::BitCast(
      kPixels, hn::Or(divide(weigh(even, twice)), hn::ShiftLeft<8>(divide(weigh(odd, twice)))));
}

HWY_INLINE Pixels scale_all(Pixels pixels, Pixels factors) {
  return by_halves(factors, [=](auto half, auto factor) HWY_ATTR { return half(pixels) * factor; });
}

HWY_INLINE Pixels mix_all(Pixels from, Pixels to, Pixels shares) {
  return by_halves(shares, [=](auto half, auto share) HWY_ATTR {
    // The two shares add up to 255, which keeps the weighted sum within the 255 * 255 that
    // by_halves can divide.
    const auto kept = hn::Set(hn::Repartition<uint16_t, PixelTag>(), 255) - share;
    return half(from) * kept + half(to) * share;
  });
}
#endif

HWY_INLINE void paint_over(Pixel* target, Pixels source) {
  const Pixels showing = hn::ShiftRight<24>(hn::Not(source));
  // One 32-bit addition serves all four channels because no channel of a premultiplied source
  // exceeds its alpha. With an alpha of 128 a channel is at most 128 and the target adds at most
  // 127, so nothing carries into the next channel.
  hn::StoreU(source + scale_all(hn::LoadU(kPixels, target), showing), kPixels, target);
}

HWY_INLINE Pixels load_coverage(const uint8_t* coverage) {
  return hn::PromoteTo(kPixels, hn::LoadU(hn::Rebind<uint8_t, PixelTag>(), coverage));
}

HWY_INLINE void paint_covered(Pixel* row, size_t size, Pixel color, const uint8_t* coverage) {
  const size_t step = hn::Lanes(kPixels);
  const Pixels source = hn::Set(kPixels, color);
  size_t i = 0;
  // Under an opaque colour the result is a plain mix, which rounds once. Scaling the colour and
  // then painting it over would round twice.
  if (alpha_of(color) == 255) {
    for (; i + step <= size; i += step) {
      const Pixels target = hn::LoadU(kPixels, row + i);
      hn::StoreU(mix_all(target, source, load_coverage(coverage + i)), kPixels, row + i);
    }
    // Fewer pixels than a vector are left, and a vector load would run past the end of the row and
    // of its coverage.
    for (; i < size; ++i) row[i] = mix(row[i], color, coverage[i]);
    return;
  }
  for (; i + step <= size; i += step) {
    paint_over(row + i, scale_all(source, load_coverage(coverage + i)));
  }
  for (; i < size; ++i) row[i] = over(scale(color, coverage[i]), row[i]);
}

void paint_row(std::span<Pixel> row, Pixel color, const uint8_t* coverage) {
  if (coverage != nullptr) return paint_covered(row.data(), row.size(), color, coverage);
  const size_t step = hn::Lanes(kPixels);
  const Pixels source = hn::Set(kPixels, color);
  size_t i = 0;
  if (alpha_of(color) == 255) {
    // Nothing shows through an opaque colour, so the old pixels need not be read.
    for (; i + step <= row.size(); i += step) hn::StoreU(source, kPixels, &row[i]);
  } else {
    for (; i + step <= row.size(); i += step) paint_over(&row[i], source);
  }
  for (; i < row.size(); ++i) row[i] = over(color, row[i]);
}

void paint_area(const Pixmap& target, const Area& area, Pixel color, const Coverage& coverage) {
  Pixel* const first_row = target.at(area.x0, area.y0);
  const uint8_t* const first_covers = coverage.at(area.x0, area.y0);
  // Rows lie a whole grid width apart, not the width of the area, and the two grids may differ in
  // width.
  const size_t row_stride = target.width();
  const size_t cover_stride = coverage.width();
  const size_t width = area.width();
  for (size_t y = 0, height = area.height(); y < height; ++y) {
    // Staying within the code of one target costs a single dispatch for the area instead of one
    // for each row.
    paint_covered(first_row + y * row_stride, width, color, first_covers + y * cover_stride);
  }
}

void composite_row(std::span<Pixel> row, const Pixel* source, const uint8_t* coverage) {
  const size_t step = hn::Lanes(kPixels);
  size_t i = 0;
  for (; i + step <= row.size(); i += step) {
    const Pixels pixels = hn::LoadU(kPixels, source + i);
    // Coverage scales alpha along with the colours, so the source stays premultiplied and more of
    // the target shows through.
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
    const Pixels mixed = mix_all(hn::LoadU(kPixels, &row[i]), hn::LoadU(kPixels, source + i),
                                 load_coverage(shares + i));
    hn::StoreU(mixed, kPixels, &row[i]);
  }
  for (; i < row.size(); ++i) row[i] = mix(row[i], source[i], shares[i]);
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
  // A lane is one channel of one pixel here: with 16 lanes, a step reads 48 bytes and writes 64.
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
// These lanes hold single bytes widened to 16 bits, so a step is as wide as the target allows and
// is not bound by kPixelsPerStep.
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
    // Divides by 255, to the nearest: 200 * 128 + 128 = 25728, and (25728 + 100) >> 8 = 100. The
    // largest case, 65153 + 254 = 65407, still fits 16 bits.
    const auto product = hn::ShiftRight<8>(rounded + hn::ShiftRight<8>(rounded));
    const hn::RebindToSigned<WordTag> signed_words;
    // The demotion takes signed lanes. The products are at most 255, so reading them as signed
    // changes nothing.
    hn::StoreU(hn::DemoteTo(kWordBytes, hn::BitCast(signed_words, product)), kWordBytes, &row[i]);
  }
  for (; i < row.size(); ++i) row[i] = multiply(row[i], factors[i]);
}

void accumulate_row(std::span<uint16_t> sums, const uint8_t* row, RowTerm term) {
  constexpr uint16_t kRounding = 128;
  const size_t step = hn::Lanes(kWords);
  size_t i = 0;
  for (; i + step <= sums.size(); i += step) {
    // The 128 goes in once, with the first term, and makes the final shift round. Values of 100
    // and 200 with weights of 64 and 192 give 128 + 6400 + 38400 = 44928, and 175 after the shift.
    // With weights that add up to 256 the total stays within 65408, so 16 bits are enough.
    const auto before = term.is_first ? hn::Set(kWords, kRounding) : hn::LoadU(kWords, &sums[i]);
    const auto sum = before + load_widened(row + i) * hn::Set(kWords, term.weight);
    hn::StoreU(term.is_last ? hn::ShiftRight<8>(sum) : sum, kWords, &sums[i]);
  }
  for (; i < sums.size(); ++i) {
    // A term may be both first and last: with a weight of 256, it leaves the row's values
    // unchanged.
    sums[i] = ((term.is_first ? kRounding : sums[i]) + row[i] * term.weight) >> (8 * term.is_last);
  }
}

uint32_t add_up(std::span<uint32_t> changes, uint32_t area, FillRule rule, uint8_t* levels) {
  // A full pixel comes to 256 after this shift, and half of one to 128.
  constexpr int kShift = kFullAreaShift - 8;
#if HWY_TARGET == HWY_SCALAR
  for (uint32_t& change : changes) {
    area += std::exchange(change, 0);
    // A negative area is a wrapped unsigned number, so the smaller of it and its negation is the
    // magnitude. Winding either way covers alike.
    int level = static_cast<int>(std::min(area, -area) >> kShift);
    // Folds the level with a period of two windings: 384 becomes 128, and 512 becomes 0.
    if (rule == FillRule::EvenOdd) level = 256 - std::abs((level & 511) - 256);
    *levels++ = static_cast<uint8_t>(std::min(level, 255));
  }
  return area;
#else
  const hn::FixedTag<uint32_t, 4> four;
  const hn::RebindToSigned<decltype(four)> signed_four;
  const hn::FixedTag<uint8_t, 4> bytes;
  auto last = hn::Set(four, area);
  for (size_t i = 0; i < changes.size(); i += 4) {
    auto sums = hn::LoadU(four, &changes[i]);
    hn::StoreU(hn::Zero(four), four, &changes[i]);
    // Two shifted additions make a running sum: a, b, c, d become a, a+b, b+c, c+d and then a,
    // a+b, a+b+c, a+b+c+d. Adding `last` carries on from the four before.
    sums += hn::ShiftLeftLanes<1>(four, sums);
    sums += hn::ShiftLeftLanes<2>(four, sums);
    sums += last;
    last = hn::Broadcast<3>(sums);
    const auto magnitude = hn::Min(sums, hn::Zero(four) - sums);
    auto level = hn::BitCast(signed_four, hn::ShiftRight<kShift>(magnitude));
    if (rule == FillRule::EvenOdd) {
      const auto full = hn::Set(signed_four, 256);
      level = full - hn::Abs(hn::And(level, hn::Set(signed_four, 511)) - full);
    }
    // The demotion saturates, so a level of 256 or more becomes 255.
    hn::StoreU(hn::DemoteTo(bytes, level), bytes, levels + i);
  }
  return hn::GetLane(last);
#endif
}

template <int kCount = 0>
void average_pixels(std::span<Pixel> row, SampleRow samples, RowTaps taps) {
  // A count fixed at compile time lets the loop over the taps be unrolled; 0 stands for one known
  // only at run time.
  const int count = kCount != 0 ? kCount : taps.count;
  // Three channels leave alpha to this value, which also covers whatever the fourth vector lane
  // adds up.
  const Pixel opaque = samples.channels == 3 ? kBlack : kTransparent;
  const auto sample = [&](int column) HWY_ATTR {
    return samples.numbers + ptrdiff_t{column - samples.start} * samples.channels;
  };
  const int* first = taps.first;
  const uint16_t* weights = taps.weights;
  size_t i = 0;
#if HWY_TARGET != HWY_SCALAR
  const hn::FixedTag<uint16_t, 4> one;
  const hn::FixedTag<uint16_t, 8> two;
  const hn::RebindToSigned<decltype(two)> signed_two;
  const hn::FixedTag<uint8_t, 8> bytes;
  const hn::Repartition<Pixel, decltype(bytes)> pixels;
  for (; i + 2 <= row.size(); i += 2, first += 2, weights += 2 * count) {
    const uint16_t* left = sample(first[0]);
    const uint16_t* right = sample(first[1]);
    auto sum = hn::Set(two, 128);
    for (int tap = 0; tap < count; ++tap) {
      // Each pixel loads four numbers however many channels it has. With three, the last belongs
      // to the next sample, which is why the numbers must go on after the final one.
      const auto colors = hn::Combine(two, hn::LoadU(one, right), hn::LoadU(one, left));
      sum +=
          colors * hn::Combine(two, hn::Set(one, weights[count + tap]), hn::Set(one, weights[tap]));
      left += samples.channels;
      right += samples.channels;
    }
    const auto means = hn::BitCast(signed_two, hn::ShiftRight<8>(sum));
    const auto both = hn::BitCast(pixels, hn::DemoteTo(bytes, means));
    hn::StoreU(hn::Or(both, hn::Set(pixels, opaque)), pixels, &row[i]);
  }
#endif
  // Takes the odd pixel at the end, or the whole row on a scalar target.
  for (; i < row.size(); ++i, ++first, weights += count) {
    row[i] = opaque;
    for (int channel = 0; channel < samples.channels; ++channel) {
      const uint16_t* number = sample(*first) + channel;
      Pixel sum = 128;
      for (int tap = 0; tap < count; ++tap, number += samples.channels) {
        sum += *number * weights[tap];
      }
      row[i] |= sum >> 8 << (8 * channel);
    }
  }
}

void average_across(std::span<Pixel> row, SampleRow samples, RowTaps taps) {
  switch (taps.count) {
    case 2: return average_pixels<2>(row, samples, taps);
    case 3: return average_pixels<3>(row, samples, taps);
    default: return average_pixels(row, samples, taps);
  }
}

}  // namespace
}  // namespace raster::HWY_NAMESPACE
HWY_AFTER_NAMESPACE();

#if HWY_ONCE
namespace raster {

// An export is the table of a kernel's variants, from which the function below it picks at run
// time. A new kernel needs both.
HWY_EXPORT(paint_row);
HWY_EXPORT(paint_area);
HWY_EXPORT(composite_row);
HWY_EXPORT(mix_row);
HWY_EXPORT(multiply_row);
HWY_EXPORT(scale_row);
HWY_EXPORT(widen_row);
HWY_EXPORT(accumulate_row);
HWY_EXPORT(add_up);
HWY_EXPORT(average_across);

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

uint32_t add_up(std::span<uint32_t> changes, uint32_t area, FillRule rule, uint8_t* levels) {
  return HWY_DYNAMIC_DISPATCH(add_up)(changes, area, rule, levels);
}

void average_across(std::span<Pixel> row, SampleRow samples, RowTaps taps) {
  HWY_DYNAMIC_DISPATCH(average_across)(row, samples, taps);
}

}  // namespace raster
#endif
