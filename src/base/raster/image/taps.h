#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace raster {

// Along one axis, which samples make each pixel and in what shares. A pixel is the mean over its
// own extent or, to interpolate linearly where that is narrower, over the width of one sample.
class Taps {
 public:
  // For the pixels from `from` up to `to`, where sample position s lies at `offset + s * scale`.
  // `count()` becomes a multiple of `multiple`.
  Taps(int samples, double scale, double offset, bool is_smooth, int from, int to,
       int multiple = 1);

  // The same for every pixel, so the last weights of some are 0 and may lie past the last sample.
  int count() const { return count_; }
  // Each is followed by the entries of the next pixels. The weights of a pixel add up to 256.
  const int* first_sample(int pixel) const { return &first_[pixel - from_]; }
  const uint16_t* weights(int pixel) const {
    return &weights_[static_cast<size_t>(pixel - from_) * count_];
  }

  // Reverses the weights within each group of four.
  void reverse_fours();
  size_t size_bytes() const {
    return std::span(first_).size_bytes() + std::span(weights_).size_bytes();
  }

 private:
  int from_;
  int count_ = 1;
  std::vector<int> first_;
  std::vector<uint16_t> weights_;
};

}  // namespace raster
