#pragma once

#include <bit>

#include "codecs/jpeg2000/j2c/header_bits.h"
#include "codecs/jpeg2000/j2c/tile.h"

namespace tavorine_jpeg2000::j2c {

// A number for each cell of a grid, coded as a tree of minima (T.800, B.10.2). It works on borrowed
// nodes, which lie level by level from the root on.
class TagTree {
 public:
  static size_t node_count(const IntRect& cells) {
    if (cells.empty()) return 0;
    const TagTree tree(cells, nullptr);
    size_t count = 0;
    for (int level = tree.root_level_; level >= 0; --level) count += tree.level_size(level);
    return count;
  }

  TagTree(const IntRect& cells, TagTreeNode* nodes)
      : last_column_(cells.width() - 1),
        last_row_(cells.height() - 1),
        root_level_(std::bit_width(last_column_ | last_row_)),
        nodes_(nodes) {}

  // The number of a cell if it is below `limit`. Reads no more bits than it takes to tell.
  std::optional<uint32_t> read(HeaderBits& bits, uint32_t column, uint32_t row, uint32_t limit) {
    TagTreeNode* level_nodes = nodes_;
    uint32_t value = 0;
    for (int level = root_level_; level >= 0; --level) {
      TagTreeNode& node = level_nodes[(row >> level) * level_width(level) + (column >> level)];
      value = std::max<uint32_t>(value, node.lower_bound);
      while (!node.is_exact && value < limit) {
        if (bits.bit()) {
          node.is_exact = 1;
        } else {
          ++value;
        }
      }
      node.lower_bound = value;
      if (value >= limit) return std::nullopt;
      level_nodes += level_size(level);
    }
    return value;
  }

 private:
  size_t level_width(int level) const { return (last_column_ >> level) + 1; }
  size_t level_size(int level) const { return level_width(level) * ((last_row_ >> level) + 1); }

  uint32_t last_column_;
  uint32_t last_row_;
  int root_level_;
  TagTreeNode* nodes_;
};

}  // namespace tavorine_jpeg2000::j2c
