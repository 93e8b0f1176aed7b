/*
 * Lays out the tables of a tile. `create` adds the resolutions of each component, coarsest first,
 * with their bands and precincts; `add_grids` later adds the code-blocks and tag trees of a single
 * precinct. The tables refer to one another by index, because they may move as they grow. Memory
 * and steps are charged before the work they stand for, so that a header asking for too much fails
 * early.
 */
#include "codecs/jpeg2000/j2c/tile.h"

#include <bit>
#include <cmath>

#include "codecs/jpeg2000/j2c/tag_tree.h"

namespace tavorine_jpeg2000::j2c {
namespace {

constexpr int kMaxBitPlanes = 31;
// What an entry of the tables costs beside a turn of a simple loop.
constexpr uint64_t kStepsPerResolution = 32;
constexpr uint64_t kStepsPerPrecinct = 8;

// Appends to a table, which may hold up to twice its size while it grows.
template <typename T>
Result<uint32_t> grow(std::vector<T>& table, size_t count, Budget& memory) {
  // Comes first, so that a failure leaves the table as it was. References into the table may
  // dangle after the resize.
  TRY(memory.spend(count, 2 * sizeof(T)));
  const size_t first = table.size();
  table.resize(first + count);
  return static_cast<uint32_t>(first);
}

// Low-pass samples lie at the even coordinates of a resolution, high-pass ones at the odd.
IntRect band_rect(const IntRect& resolution, Orientation orientation) {
  // Bit 1 of the orientation means high-pass across, bit 2 high-pass down. Columns 3 to 7 (x0 = 3,
  // x1 = 8) give the low-pass range 2 to 4, for columns 4 and 6, and the high-pass range 1 to 4,
  // for 3, 5 and 7.
  const auto halve = [&](uint32_t value, int high_pass_bit) {
    return (static_cast<int>(orientation) & high_pass_bit) != 0 ? value / 2 : value - value / 2;
  };
  return {halve(resolution.x0, 1), halve(resolution.y0, 2), halve(resolution.x1, 1),
          halve(resolution.y1, 2)};
}

struct ComponentCoding {
  const ComponentInfo& info;
  const CodingStyleComponent& style;
  const Quantization& quantization;
  uint8_t region_shift;
};

// Annex E.
Result<Band> make_band(const Resolution& resolution, Orientation orientation,
                       const ComponentCoding& coding) {
  const Quantization& quantization = coding.quantization;
  const int coarser_levels = std::max(resolution.level - 1, 0);
  // The steps are stored from the coarsest level on, three for each level after the first entry:
  // orientations 1 to 3 take entries 1 to 3 at level 1, and 4 to 6 at level 2.
  const size_t index =
      quantization.is_derived ? 0 : 3 * coarser_levels + static_cast<int>(orientation);
  if (index >= quantization.steps.size()) {
    return fail(DecodeError(DecodeError::InvalidMarker, "QCD"));
  }
  auto [exponent, mantissa] = quantization.steps[index];
  // The one stored step serves all bands; levels 0 and 1 use its exponent as it is, level 3 uses
  // it less 2.
  if (quantization.is_derived) exponent -= coarser_levels;
  const int gain = std::popcount(static_cast<unsigned>(orientation));
  // For 8-bit samples, a gain of 2, an exponent of 10 and a mantissa of 1024, the step is 1.5 *
  // 2^(8 + 2 - 10) = 1.5. Two guard bits then make 2 + 10 - 1 = 11 bit planes, before any region
  // shift.
  const Band band{
      .rect = resolution.level == 0 ? resolution.rect : band_rect(resolution.rect, orientation),
      .orientation = orientation,
      .bit_planes = quantization.guard_bits + exponent - 1 + coding.region_shift,
      .step = std::ldexp(1 + static_cast<float>(mantissa) / 2048,
                         coding.info.precision + gain - exponent)};
  if (band.bit_planes > kMaxBitPlanes) return fail(DecodeError(DecodeError::InvalidMarker, "QCD"));
  return band;
}

Result<Resolution> make_resolution(const IntRect& component_rect, uint8_t level,
                                   const ComponentCoding& coding) {
  const CodingStyleComponent& style = coding.style;
  Resolution resolution{.rect = component_rect.reduced(style.levels - level),
                        .level = level,
                        .block_style = style.block_style,
                        .band_precincts = style.precincts[level]};
  Partition& precincts = resolution.band_precincts;
  if (level == 0) {
    TRY_ASSIGN(resolution.band_slots[0], make_band(resolution, Orientation::LL, coding));
  } else {
    // Precincts are measured in samples of the resolution, of which a band has half as many each
    // way.
    --precincts.log_width;
    --precincts.log_height;
    for (uint8_t i = 1; i <= 3; ++i) {
      TRY_ASSIGN(resolution.band_slots[i - 1], make_band(resolution, Orientation{i}, coding));
    }
  }
  // Keeps a code-block from reaching across two precincts.
  resolution.code_blocks = {std::min(style.code_blocks.log_width, precincts.log_width),
                            std::min(style.code_blocks.log_height, precincts.log_height)};
  return resolution;
}

// For the resolution that was added last.
Result<> add_precincts(Tile& tile, const IntRect& tile_rect, uint16_t component,
                       const ComponentCoding& coding) {
  Resolution& resolution = tile.resolutions.back();
  // Taken from the style again, since `band_precincts` may already be halved.
  const Partition partition = coding.style.precincts[resolution.level];
  const IntRect cells = partition.cells(resolution.rect);
  TRY(tile.steps->spend(cells.area(), kStepsPerPrecinct));
  TRY_ASSIGN(resolution.first_precinct, grow(tile.precincts, cells.area(), tile.memory));
  resolution.end_precinct = static_cast<uint32_t>(tile.precincts.size());

  const int reduction = coding.style.levels - resolution.level;
  // The distance between precincts on the reference grid: with a subsampling of 2, a `log_width`
  // of 7 and 3 reductions it is 2 << 10 = 2048.
  const uint64_t step_x = uint64_t{coding.info.subsampling.x} << (partition.log_width + reduction);
  const uint64_t step_y = uint64_t{coding.info.subsampling.y} << (partition.log_height + reduction);
  uint32_t index = resolution.first_precinct;
  for (uint32_t row = cells.y0; row < cells.y1; ++row) {
    for (uint32_t column = cells.x0; column < cells.x1; ++column) {
      // The first precinct may begin before the tile and is then placed at the tile's edge. These
      // positions are what the position-based progressions sort by.
      tile.precincts[index++] = {
          .x = std::max(tile_rect.x0, static_cast<uint32_t>(column * step_x)),
          .y = std::max(tile_rect.y0, static_cast<uint32_t>(row * step_y)),
          .column = column,
          .row = row,
          .resolution = static_cast<uint32_t>(tile.resolutions.size() - 1),
          .component = component,
          .level = resolution.level};
    }
  }
  return {};
}

}  // namespace

Result<Tile> Tile::create(const Header& header, const CodingParameters& parameters,
                          const IntRect& rect, Budget memory, Budget& steps) {
  // The tile keeps a pointer to `steps`, which must outlive it.
  Tile tile{memory, &steps};
  const auto count = static_cast<uint16_t>(header.components.size());
  for (uint16_t index = 0; index < count; ++index) {
    const ComponentCoding coding{header.components[index], header.style(parameters, index),
                                 header.quantization(parameters, index),
                                 header.region_shift(parameters, index)};
    const uint8_t levels = coding.style.levels;
    TRY(steps.spend(levels + 1, kStepsPerResolution));
    TRY(tile.memory.spend(levels + 1, 2 * sizeof(Resolution)));
    tile.components.push_back(
        {&coding.style, coding.region_shift, static_cast<uint32_t>(tile.resolutions.size())});

    const IntRect area = rect.subsampled(coding.info.subsampling.x, coding.info.subsampling.y);
    for (uint8_t level = 0; level <= levels; ++level) {
      TRY_ASSIGN(Resolution resolution, make_resolution(area, level, coding));
      // With 5 levels and 2 skipped, levels 0 to 3 are wanted. The others still get precincts,
      // because their packets have to be read past.
      resolution.is_wanted = level + header.skipped_levels <= levels;
      tile.resolutions.push_back(resolution);
      TRY(add_precincts(tile, rect, index, coding));
    }
  }
  return tile;
}

Result<> Tile::add_grids(Precinct& precinct) {
  const Resolution& resolution = resolutions[precinct.resolution];
  TRY_ASSIGN(const uint32_t first, grow(grids, resolution.bands().size(), memory));
  BlockGrid* grid = &grids[first];
  for (const Band& band : resolution.bands()) {
    // Halving both the band and its partition leaves the column and row of a precinct unchanged,
    // so the same pair finds its part in each band. That part may be empty, which adds no blocks
    // or nodes.
    grid->cells = resolution.code_blocks.cells(
        resolution.band_precincts.cell(band.rect, precinct.column, precinct.row));
    const size_t nodes = TagTree::node_count(grid->cells);
    TRY_ASSIGN(grid->first_block, grow(blocks, grid->cells.area(), memory));
    TRY_ASSIGN(grid->inclusion_tree, grow(tag_nodes, nodes, memory));
    TRY_ASSIGN(grid->zero_planes_tree, grow(tag_nodes, nodes, memory));
    ++grid;
  }
  // Set last, so that a failure above does not leave the precinct pointing at unfinished grids.
  precinct.first_grid = first;
  return {};
}

}  // namespace tavorine_jpeg2000::j2c
