// How a tile divides into resolutions, sub-bands, precincts and code-blocks (ITU-T T.800, Annex B).
#pragma once

#include <array>

#include "codecs/jpeg2000/j2c/budget.h"
#include "codecs/jpeg2000/j2c/header.h"

namespace tavorine_jpeg2000::j2c {

// The tables of a tile refer to each other by index.
inline constexpr uint32_t kNoIndex = UINT32_MAX;

// Bit 0 is set where a band is high-pass horizontally, bit 1 where it is vertically.
enum class Orientation : uint8_t { LL, HL, LH, HH };

struct Band {
  IntRect rect;
  Orientation orientation = Orientation::LL;
  // With those that a region of interest adds. At most 31.
  int bit_planes = 0;
  float step = 1;
};

struct Resolution {
  std::span<const Band> bands() const { return {band_slots.data(), level == 0 ? 1U : 3U}; }

  IntRect rect;
  uint8_t level = 0;
  // False for a skipped level, whose packets are only stepped over.
  bool is_wanted = true;
  CodeBlockStyle block_style;
  std::array<Band, 3> band_slots;
  // Both on the grid of the sub-bands.
  Partition band_precincts;
  Partition code_blocks;
  uint32_t first_precinct = 0;
  uint32_t end_precinct = 0;
};

struct TileComponent {
  const CodingStyleComponent* style = nullptr;
  uint8_t region_shift = 0;
  // It has one more than its style has levels, the lowest first.
  uint32_t first_resolution = 0;
};

struct Precinct {
  // On the reference grid, where the position orders meet it.
  uint32_t x = 0, y = 0;
  // In the partition of its resolution.
  uint32_t column = 0, row = 0;
  uint32_t resolution = 0;
  // It has one grid for each band, from its first packet that is not empty on.
  uint32_t first_grid = kNoIndex;
  uint16_t component = 0;
  uint16_t next_layer = 0;
  uint8_t level = 0;
};

// The code-blocks of one precinct in one band, row by row, and their two tag trees.
struct BlockGrid {
  IntRect cells;
  uint32_t first_block = 0;
  uint32_t inclusion_tree = 0;
  uint32_t zero_planes_tree = 0;
};

struct TagTreeNode {
  uint32_t lower_bound : 31 = 0;
  uint32_t is_exact : 1 = 0;
};

struct CodeBlock {
  uint32_t first_chunk = kNoIndex;
  uint32_t last_chunk = kNoIndex;
  // As the packet headers have announced them, even where the data did not follow.
  uint8_t passes = 0;
  uint8_t zero_planes = 0;
  uint8_t length_bits = 3;
};

// Coding passes of a code-block that lie in one packet and one codeword segment.
struct Chunk {
  Bytes data;
  uint32_t next = kNoIndex;
  uint8_t passes = 0;
};

// The tables of one tile. They borrow from the headers and from the packets.
struct Tile {
  // `memory` pays for the tables; `steps` for loops that consume no data, and must outlive the
  // tile.
  static Result<Tile> create(const Header& header, const CodingParameters& parameters,
                             const IntRect& rect, Budget memory, Budget& steps);

  // Gives the precinct its grids, code-blocks and tag trees.
  Result<> add_grids(Precinct& precinct);

  Budget memory;
  Budget* steps;
  std::vector<TileComponent> components;
  std::vector<Resolution> resolutions;
  std::vector<Precinct> precincts;
  std::vector<BlockGrid> grids;
  std::vector<TagTreeNode> tag_nodes;
  std::vector<CodeBlock> blocks;
  std::vector<Chunk> chunks;
};

}  // namespace tavorine_jpeg2000::j2c
