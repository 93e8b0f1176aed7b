// The inner loops, compiled for each instruction set. All give the same result on any processor.
#pragma once

#include <span>
#include <vector>

#include "base/raster/pixmap.h"

namespace raster {

// The kernels work on this many pixels at a time, and finish a row pixel by pixel.
inline constexpr int kPixelsPerStep = 8;

// Each paints over `row`, weighted by `coverage` if that is not null.
void paint_row(std::span<Pixel> row, Pixel color, const uint8_t* coverage);
void composite_row(std::span<Pixel> row, const Pixel* source, const uint8_t* coverage);
// Brings each pixel of `row` nearer to that of `source`, by `shares` / 255 of the way.
void mix_row(std::span<Pixel> row, const Pixel* source, const uint8_t* shares);
// `area` lies in both grids.
void paint_area(const Pixmap& target, const Area& area, Pixel color, const Coverage& coverage);

void multiply_row(std::span<uint8_t> row, const uint8_t* factors);
void scale_row(std::span<Pixel> row, const uint8_t* factors);
// Opaque pixels from three bytes each.
void widen_row(std::span<Pixel> row, const uint8_t* rgb);

// `size` values of a buffer that is kept from row to row.
template <typename T>
std::span<T> room_in(std::vector<T>& buffer, size_t size) {
  if (buffer.size() < size) buffer.resize(size);
  return {buffer.data(), size};
}

// One term of a weighted mean of rows, whose weights add up to 256. The first term overwrites
// `sums`, and the last leaves the mean in them.
struct RowTerm {
  uint16_t weight;
  bool is_first;
  bool is_last;
};
void accumulate_row(std::span<uint16_t> sums, const uint8_t* row, RowTerm term);

}  // namespace raster
