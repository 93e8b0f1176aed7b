#include "base/raster/image/taps.h"

#include <algorithm>
#include <cmath>

#include "base/raster/image/plane.h"
#include "base/support/checked.h"
#include "base/support/work.h"

namespace raster {

Taps::Taps(int samples, double scale, double offset, bool is_smooth, int from, int to, int multiple)
    : from_(from), first_(to - from) {
  constexpr double kNarrowest = 1e-6;
  const double own = std::max(kNarrowest, 0.5 / std::abs(scale));
  const bool shows_boxes = !is_smooth && std::abs(scale) > kMaxBlendedSample;
  const double half = own > 0.5 || shows_boxes ? own : 0.5;
  const double least = std::min(half, 0.5);
  // So little of a sample gets no weight anyway.
  const double sliver = least / 512;
  // The stretch of samples under a pixel, which ends at the image's edges and is never empty. The
  // order of the operands keeps NaN out.
  const auto window = [&](int pixel) {
    const double centre = (pixel + 0.5 - offset) / scale;
    const double low = std::min(samples - least, std::max(0.0, centre - half));
    return std::pair{low, std::min(1.0 * samples, std::max(low + least, centre + half))};
  };
  for (int pixel = from; pixel < to; ++pixel) {
    const auto [low, high] = window(pixel);
    const int first = first_[pixel - from] = static_cast<int>(low + sliver);
    count_ = std::max(count_, static_cast<int>(high - sliver) + 1 - first);
  }
  count_ = support::ceil_div(count_, multiple) * multiple;

  constexpr uint64_t kWorkPerPixel = 20;
  constexpr uint64_t kWorkPerWeight = 4;
  support::spend_work(first_.size() * (kWorkPerPixel + kWorkPerWeight * count_));
  weights_.resize(first_.size() * count_);
  uint16_t* weight = weights_.data();
  for (int pixel = from; pixel < to; ++pixel) {
    const auto [low, high] = window(pixel);
    const double per_sample = 256 / (high - low);
    // Rounding the running total, not each share, makes them add up.
    int given = 0;
    for (int i = 1; i <= count_; ++i) {
      const double end = std::min(high, 1.0 * first_[pixel - from] + i);
      const int total = i == count_ ? 256 : static_cast<int>((end - low) * per_sample + 0.5);
      *weight++ = static_cast<uint16_t>(total - given);
      given = total;
    }
  }
}

void Taps::reverse_fours() {
  for (auto four = weights_.begin(); four != weights_.end(); four += 4) {
    std::reverse(four, four + 4);
  }
}

}  // namespace raster
