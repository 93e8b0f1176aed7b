#pragma once

#include "base/support/bytes.h"
#include "codecs/jbig2/budget.h"

namespace tavorine_jbig2 {

// Numbered as in segment headers.
enum class CombinationOperator : uint8_t { Or, And, Xor, Xnor, Replace };

// One bit per pixel, 1 for black, the leftmost in the top bit of a byte. Rows are padded to whole
// bytes, and whoever writes to them keeps the padding zero.
class Bitmap {
 public:
  static Result<Bitmap> create(uint32_t width, uint32_t height, Budget& budget, bool black = false);

  uint32_t width() const { return width_; }
  uint32_t height() const { return height_; }
  bool empty() const { return width_ == 0 || height_ == 0; }
  size_t stride() const { return (size_t{width_} + 7) / 8; }
  uint8_t* row(size_t y) { return data_.data() + y * stride(); }
  const uint8_t* row(size_t y) const { return data_.data() + y * stride(); }

  // The 32 pixels from (x, y) on, the first in the top bit. Those outside the bitmap are 0.
  uint32_t window(int64_t x, int64_t y) const {
    if (y < 0 || y >= height_ || x <= -32 || x >= width_) return 0;
    const int64_t start = std::max<int64_t>(x, 0);
    uint64_t pixels = support::load_big_endian<uint64_t>(row(y) + start / 8) << (start % 8);
    pixels &= ~(UINT64_MAX >> std::min<int64_t>(width_ - start, 32));
    return static_cast<uint32_t>(pixels >> (32 + start - x));
  }

  // Draws another bitmap with its top left corner at (x, y), clipped to this one.
  Result<> combine(const Bitmap& source, int64_t x, int64_t y, CombinationOperator op,
                   Budget& budget);

  // A copy of the columns from `x` on.
  Result<Bitmap> cut(uint32_t x, uint32_t width, Budget& budget) const;

  void clear_padding();

  // The rows, with nothing after them.
  support::ByteVector take_rows() &&;

 private:
  Bitmap(uint32_t width, uint32_t height, Buffer<uint8_t> data)
      : data_(std::move(data)), width_(width), height_(height) {}

  // Has room for a whole word to be read and written back at any byte of a row.
  Buffer<uint8_t> data_;
  uint32_t width_;
  uint32_t height_;
};

}  // namespace tavorine_jbig2
