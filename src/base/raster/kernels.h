// The inner loops, compiled for each instruction set. All give the same result on any processor.
#pragma once

#include <span>
#include <vector>

#include "base/raster/pixmap.h"
#include "base/raster/style.h"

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

// The area of a pixel is 2 to this power.
inline constexpr int kFullAreaShift = 17;
// From how the area that a polygon covers changes from pixel to pixel, starting from `area`, to how
// far it covers each. Returns the last area, and clears the changes, whose number is a multiple of
// kPixelsPerStep.
uint32_t add_up(std::span<uint32_t> changes, uint32_t area, FillRule rule, uint8_t* levels);

// Samples with a number up to 255 for each channel: three, and they are opaque, or four.
struct SampleRow {
  const uint16_t* numbers;  // and at least one after the last sample
  int start;                // the column of the first sample
  int channels;
};
// Which samples make each pixel of a row: `count` from its entry of `first` on, with weights that
// add up to 256.
struct RowTaps {
  const int* first;
  const uint16_t* weights;
  int count;
};
void average_across(std::span<Pixel> row, SampleRow samples, RowTaps taps);

}  // namespace raster
