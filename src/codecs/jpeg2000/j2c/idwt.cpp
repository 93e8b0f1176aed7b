#include "codecs/jpeg2000/j2c/idwt.h"

#include "base/support/disabled_targets.h"
#include "base/support/huge_pages.h"

#undef HWY_TARGET_INCLUDE
#define HWY_TARGET_INCLUDE "codecs/jpeg2000/j2c/idwt.cpp"
#include <hwy/foreach_target.h>
#include <hwy/highway.h>

#include "codecs/jpeg2000/lanes-inl.h"

HWY_BEFORE_NAMESPACE();
namespace tavorine_jpeg2000::j2c::idwt::HWY_NAMESPACE {
namespace {

using namespace tavorine_jpeg2000::HWY_NAMESPACE;

// A filter scales the samples at even and odd coordinates, then lifts them in turn, the even ones
// first: each gains a function of the sum of its two neighbours.
struct Filter53 {
  static constexpr int kSteps = 2;
  static constexpr float kScales[2] = {1, 1};

  template <bool kMayFuse, typename D, typename V>
  static HWY_INLINE V lift(D d, int step, V sample, V sum) {
    if (step == 0) return sample - hn::Floor((sum + hn::Set(d, 2)) * hn::Set(d, 0.25f));
    return sample + hn::Floor(sum * hn::Set(d, 0.5f));
  }
};

struct Filter97 {
  static constexpr int kSteps = 4;
  static constexpr float kScales[2] = {1.230174104914001f, 0.812893092632293701f};
  static constexpr float kFactors[kSteps] = {-0.443506852043971f, -0.882911075530934f,
                                             0.052980118572961f, 1.586134342059924f};

  template <bool kMayFuse, typename D, typename V>
  static HWY_INLINE V lift(D d, int step, V sample, V sum) {
    const V factor = hn::Set(d, kFactors[step]);
    if (kMayFuse && hn::Lanes(d) > 1) return hn::MulAdd(sum, factor, sample);
    return sum * factor + sample;
  }
};

template <typename Filter, bool kMayFuse>
HWY_INLINE void lift_row(int step, float* row, const float* before, const float* after,
                         size_t count) {
  for_each_vector(count, [=](auto d, size_t i) HWY_ATTR {
    const auto sum = hn::LoadU(d, before + i) + hn::LoadU(d, after + i);
    hn::StoreU(Filter::template lift<kMayFuse>(d, step, hn::LoadU(d, row + i), sum), d, row + i);
  });
}

// A signal of one sample is not filtered, only halved if it is high-pass.
template <typename Filter>
float scale_of(uint32_t parity, size_t length) {
  if (length == 1) return parity == 1 ? 0.5f : 1;
  return Filter::kScales[parity];
}

// Makes one row of `rect` from a low-pass and a high-pass row, and multiplies it by `scale`. The
// two are lifted while they still lie apart in `line`, where whole vectors can be used.
template <typename Filter>
void synthesize_row(const float* low, const float* high, const IntRect& rect, float scale,
                    float* line, float* row) {
  const size_t width = rect.width();
  const uint32_t first_parity = rect.x0 & 1;
  // The samples of the row's even and odd columns, with room for a mirrored one at each end.
  const size_t even_count = width - width / 2, odd_count = width / 2;
  float* even = line;
  float* odd = line + even_count + 2;
  const auto load = [&](float* target, size_t count, uint32_t parity) HWY_ATTR {
    const float* source = parity == 0 ? low : high;
    const float factor = scale_of<Filter>(parity, width);
    for_each_vector(count, [=](auto d, size_t i) HWY_ATTR {
      hn::StoreU(hn::LoadU(d, source + i) * hn::Set(d, factor), d, target + i);
    });
  };
  load(even, even_count, first_parity);
  load(odd, odd_count, 1 - first_parity);

  for (int step = 0; step < Filter::kSteps && width > 1; ++step) {
    if ((step & 1U) == first_parity) {
      odd[-1] = odd[0];
      odd[odd_count] = odd[odd_count - 1];
      lift_row<Filter, false>(step, even, odd - 1, odd, even_count);
    } else {
      even[even_count] = even[even_count - 1];
      lift_row<Filter, false>(step, odd, even, even + 1, odd_count);
    }
  }

  for_each_vector(odd_count, [=](auto d, size_t i) HWY_ATTR {
    const auto factor = hn::Set(d, scale);
    hn::StoreInterleaved2(hn::LoadU(d, even + i) * factor, hn::LoadU(d, odd + i) * factor, d,
                          row + 2 * i);
  });
  if (even_count > odd_count) row[width - 1] = even[odd_count] * scale;
}

// The vertical steps follow each new row at a distance of one row each, so that a level passes
// through the cache only once.
template <typename Filter>
void synthesize(const float* ll, const Decomposition& level, float* line, float* samples) {
  const IntRect& rect = level.rect;
  const ptrdiff_t width = rect.width(), height = rect.height();
  const size_t high_width = level.hl.rect.width(), low_width = width - high_width;
  const auto mirrored_row = [&](ptrdiff_t y) {
    return samples + width * (y < height ? std::abs(y) : height - 2);
  };

  for (ptrdiff_t y = 0; y < height + Filter::kSteps; ++y) {
    const uint32_t parity = (rect.y0 + y) & 1;
    if (y < height) {
      const float* low = (parity == 0 ? ll : level.lh.coefficients) + y / 2 * low_width;
      const float* high = (parity == 0 ? level.hl : level.hh).coefficients + y / 2 * high_width;
      synthesize_row<Filter>(low, high, rect, scale_of<Filter>(parity, height), line,
                             samples + y * width);
    }
    if (parity == 0 || height == 1) continue;
    for (int step = 0; step < Filter::kSteps; ++step) {
      const ptrdiff_t ready = y - 1 - step;
      if (ready < 0 || ready >= height) continue;
      lift_row<Filter, true>(step, samples + ready * width, mirrored_row(ready - 1),
                             mirrored_row(ready + 1), width);
    }
  }
}

void filter_2d(const float* ll, const Decomposition& level, bool reversible, float* line,
               float* samples) {
  if (level.rect.empty()) return;
  if (reversible) return synthesize<Filter53>(ll, level, line, samples);
  synthesize<Filter97>(ll, level, line, samples);
}

}  // namespace
}  // namespace tavorine_jpeg2000::j2c::idwt::HWY_NAMESPACE
HWY_AFTER_NAMESPACE();

#if HWY_ONCE
namespace tavorine_jpeg2000::j2c::idwt {

HWY_EXPORT(filter_2d);

void apply(const DecompositionStorage& storage, bool reversible, IdwtOutput& output) {
  constexpr size_t kMirroredSamples = 3;
  const auto& levels = storage.decompositions;
  const float* input = storage.ll.coefficients;
  if (levels.empty()) {
    output.rect = storage.ll.rect;
    output.coefficients.assign(input, input + output.rect.area());
    return;
  }

  output.rect = levels.back().rect;
  support::resize_large(output.coefficients, output.rect.area());
  output.line.resize(output.rect.width() + kMirroredSamples);
  support::resize_large(output.scratch, output.rect.reduced(1).area());
  for (size_t i = 0; i < levels.size(); ++i) {
    // The buffers alternate so that the last level ends in the output.
    float* target = ((levels.size() - i) % 2 == 1 ? output.coefficients : output.scratch).data();
    HWY_DYNAMIC_DISPATCH(filter_2d)(input, levels[i], reversible, output.line.data(), target);
    input = target;
  }
}

}  // namespace tavorine_jpeg2000::j2c::idwt
#endif
