// Rectangles of pixels and of coverage.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <span>

#include "base/raster/area.h"
#include "base/raster/pixel.h"
#include "base/support/bytes.h"

namespace raster {

// Supplies that many bytes, aligned to 4 and in any state, or throws std::bad_alloc. It lets the
// pixels be drawn straight into the memory in which they are handed on.
using PixelAllocator = std::function<std::shared_ptr<void>(size_t bytes)>;

// One value for each pixel of an area, row by row from the top and without padding. Copies share
// the values.
template <typename T>
class Grid {
 public:
  Grid() = default;
  // The values are not initialised.
  explicit Grid(const Area& area, const PixelAllocator& allocate = nullptr)
      : area_(area),
        values_(allocate ? std::static_pointer_cast<T[]>(allocate(area.size() * sizeof(T)))
                         : std::make_shared_for_overwrite<T[]>(area.size())) {}
  Grid(const Area& area, T value) : Grid(area) { std::ranges::fill(values(), value); }

  const Area& area() const { return area_; }
  int width() const { return area_.width(); }
  int height() const { return area_.height(); }

  // (x, y) lies in the area. The rest of its row follows the value.
  T* at(int x, int y) const {
    return values_.get() + static_cast<ptrdiff_t>(y - area_.y0) * width() + (x - area_.x0);
  }
  std::span<T> row(int y, int x0, int x1) const {
    return {at(x0, y), static_cast<size_t>(x1 - x0)};
  }
  std::span<T> values() const { return {values_.get(), area_.size()}; }
  support::Bytes bytes() const {
    return {reinterpret_cast<const uint8_t*>(values_.get()), area_.size() * sizeof(T)};
  }

  Grid moved(int dx, int dy) const {
    Grid grid = *this;
    grid.area_ = area_.moved(dx, dy);
    return grid;
  }

 private:
  Area area_;
  std::shared_ptr<T[]> values_;
};

using Pixmap = Grid<Pixel>;
using Coverage = Grid<uint8_t>;

}  // namespace raster
