/*
 * Turns pixels into factors of one byte and multiplies rows by them, with a single factor standing
 * for everything beyond the stored area.
 */
#include "base/raster/mask.h"

#include "base/raster/kernels.h"

namespace raster {
namespace {

template <typename Measure>
Mask measured(const Pixmap& pixels, Pixel surroundings, Measure measure) {
  // The surroundings go through the same measure as the pixels, so both sides of the border agree.
  Mask mask{Coverage(pixels.area()), measure(surroundings)};
  std::ranges::transform(pixels.values(), mask.inside.values().begin(), measure);
  return mask;
}

}  // namespace

Mask Mask::from_alpha(const Pixmap& pixels, Pixel surroundings) {
  return measured(pixels, surroundings, [](Pixel pixel) { return alpha_of(pixel); });
}

Mask Mask::from_luminance(const Pixmap& pixels, Pixel surroundings) {
  // 0.2126, 0.7152 and 0.0722 in 65536ths.
  return measured(pixels, surroundings, [](Pixel pixel) -> uint8_t {
    // The weights add up to 65536, so white gives exactly 255, and pure red 54.
    return (13933 * red_of(pixel) + 46871 * green_of(pixel) + 4732 * blue_of(pixel) + 32768) >> 16;
  });
}

void Mask::remap(const std::array<uint8_t, 256>& table) {
  for (uint8_t& value : inside.values()) value = table[value];
  outside = table[outside];
}

void Mask::apply(int x, int y, std::span<uint8_t> row) const {
  const auto apply_outside = [this](std::span<uint8_t> part) {
    for (uint8_t& value : part) value = multiply(value, outside);
  };
  const Area stored = inside.area().intersect({x, y, x + static_cast<int>(row.size()), y + 1});
  if (stored.is_empty()) return apply_outside(row);
  // For a row of 20 pixels from 10 on and a mask stored from 15 to 25, the parts are 5, 10 and 5
  // pixels long.
  apply_outside(row.first(stored.x0 - x));
  multiply_row(row.subspan(stored.x0 - x, stored.width()), inside.at(stored.x0, y));
  apply_outside(row.subspan(stored.x1 - x));
}

}  // namespace raster
