#pragma once

#include <algorithm>
#include <cstdint>

#include "base/support/checked.h"

namespace tavorine_jpeg2000::j2c {

// An area of the reference grid or of one of its reductions; x1 and y1 lie outside it.
struct IntRect {
  uint32_t width() const { return x1 - x0; }
  uint32_t height() const { return y1 - y0; }
  size_t area() const { return size_t{width()} * height(); }
  bool empty() const { return x0 == x1 || y0 == y1; }

  // The same area on a grid that keeps every `dx`th column and `dy`th row.
  IntRect subsampled(uint64_t dx, uint64_t dy) const {
    const auto divide = [](uint64_t value, uint64_t divisor) {
      return static_cast<uint32_t>(support::ceil_div(value, divisor));
    };
    return {divide(x0, dx), divide(y0, dy), divide(x1, dx), divide(y1, dy)};
  }
  IntRect reduced(unsigned levels) const {
    return subsampled(uint64_t{1} << levels, uint64_t{1} << levels);
  }

  // The part that lies within the given bounds; it may be empty.
  IntRect clipped(uint64_t left, uint64_t top, uint64_t right, uint64_t bottom) const {
    const auto clamp = [](uint64_t value, uint64_t least, uint64_t most) {
      return static_cast<uint32_t>(std::clamp(value, least, most));
    };
    return {clamp(left, x0, x1), clamp(top, y0, y1), clamp(right, x0, x1), clamp(bottom, y0, y1)};
  }

  friend bool operator==(const IntRect&, const IntRect&) = default;

  uint32_t x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};

// A division of the plane, from its origin, into cells whose sides are powers of two.
struct Partition {
  // The columns and rows of the cells that touch `area`.
  IntRect cells(const IntRect& area) const {
    if (area.empty()) return {};
    return {area.x0 >> log_width, area.y0 >> log_height, ((area.x1 - 1) >> log_width) + 1,
            ((area.y1 - 1) >> log_height) + 1};
  }

  // The part of `area` in one cell.
  IntRect cell(const IntRect& area, uint64_t column, uint64_t row) const {
    return area.clipped(column << log_width, row << log_height, (column + 1) << log_width,
                        (row + 1) << log_height);
  }

  uint8_t log_width = 0;
  uint8_t log_height = 0;
};

}  // namespace tavorine_jpeg2000::j2c
