/*
 * Draws a halftone region by choosing a pattern for each cell of a grid, which may be slanted. The
 * header gives the grid and the coding, the gray-scale decoder turns the data into one pattern
 * index per cell, and the patterns are combined into the target row by row. If skipping is
 * enabled, the cells that miss the target are found first, since the index decoder needs them as a
 * mask.
 */
#include "codecs/jbig2/decode/halftone.h"

#include <bit>

#include "codecs/jbig2/decode/gray_scale.h"

namespace tavorine_jbig2::halftone {
namespace {

// The work of placing a cell, apart from drawing it.
constexpr uint64_t kCellCost = 4;

struct Corner {
  int64_t x, y;
};

// The vector is the step from one column to the next, and turned by a right angle it is the step
// between rows. The sums are made in 64 bits, and the shift drops the fraction, rounding down.
// With x 256, y 0, vector_x 1024 and vector_y 0, row 2 and column 3 give (3328 >> 8, 2048 >> 8),
// which is (13, 8).
Corner corner_of(const Grid& grid, int64_t row, int64_t column) {
  return {(grid.x + row * grid.vector_y + column * grid.vector_x) >> 8,
          (grid.y + row * grid.vector_x - column * grid.vector_y) >> 8};
}

// Marks the cells whose patterns miss the region.
Result<Bitmap> find_cells_outside(const Grid& grid, const Bitmap& pattern, const Bitmap& region,
                                  Budget& budget) {
  TRY_ASSIGN(Bitmap outside, Bitmap::create(grid.columns, grid.rows, budget));
  for (uint32_t row = 0; row < grid.rows; ++row) {
    for (uint32_t column = 0; column < grid.columns; ++column) {
      const auto [x, y] = corner_of(grid, row, column);
      // A pattern 8 wide at x = -8 ends on column -1 and misses the region, but at -7 it still
      // touches column 0.
      if (x >= region.width() || x + pattern.width() <= 0 || y >= region.height() ||
          y + pattern.height() <= 0) {
        // Pixels are packed from the top bit down: column 10 is bit 0x20 of byte 1.
        outside.row(row)[column / 8] |= 0x80 >> (column % 8);
      }
    }
  }
  return outside;
}

}  // namespace

Result<HalftoneRegionHeader> parse(Reader& reader) {
  HalftoneRegionHeader header;
  TRY_ASSIGN(header.region, parse_region_segment_info(reader));
  TRY_ASSIGN(const uint32_t flags, reader.read_bits(8));
  header.mmr = bit_field(flags, 0);
  header.template_number = bit_field(flags, 1, 2);
  header.enable_skip = bit_field(flags, 3);
  TRY_ASSIGN(header.combination_operator, to_combination_operator(bit_field(flags, 4, 3)));
  header.default_pixel = bit_field(flags, 7);
  Grid& grid = header.grid;
  TRY(reader.read_fields(grid.columns, grid.rows, grid.x, grid.y, grid.vector_x, grid.vector_y));
  header.data = reader.tail();
  return header;
}

Result<> decode_into(const HalftoneRegionHeader& header,
                     const pattern::PatternDictionary& dictionary, Bitmap& target, Budget& budget) {
  const Grid& grid = header.grid;
  const Buffer<Bitmap>& patterns = dictionary.patterns;
  if (grid.columns == 0 || grid.rows == 0) return {};
  // Charged before the grid-sized buffers are made, so that a huge grid fails early.
  TRY(budget.spend(uint64_t{grid.columns} * grid.rows, kCellCost));

  std::optional<Bitmap> skip;
  if (header.enable_skip) {
    // The first pattern stands for the others, as they share one size.
    TRY_ASSIGN(skip, find_cells_outside(grid, patterns[0], target, budget));
  }
  // The indexes get just enough bits for the largest one: 5 patterns need bit_width(4) = 3, and a
  // single pattern needs none.
  const gray_scale::GrayScaleParams params{
      .width = grid.columns,
      .height = grid.rows,
      .bits_per_value = static_cast<unsigned>(std::bit_width(patterns.size() - 1)),
      .mmr = header.mmr,
      .template_number = header.template_number,
      .skip = skip ? &*skip : nullptr};
  TRY_ASSIGN(const auto values, gray_scale::decode(header.data, params, budget));

  const uint32_t* value = values.data();
  for (uint32_t row = 0; row < grid.rows; ++row) {
    for (uint32_t column = 0; column < grid.columns; ++column, ++value) {
      // The bits can hold more than there are patterns, such as 5 to 7 when there are 5.
      if (*value >= patterns.size()) return fail(RegionError::InvalidDimension);
      const auto [x, y] = corner_of(grid, row, column);
      TRY(target.combine(patterns[*value], x, y, header.combination_operator, budget));
    }
  }
  return {};
}

}  // namespace tavorine_jbig2::halftone
