// Huffman-coded numbers (ITU-T T.88, Annex B).
#pragma once

#include "codecs/jbig2/budget.h"
#include "codecs/jbig2/reader.h"

namespace tavorine_jbig2 {

struct TableLine {
  int32_t range_low = 0;
  // A line of length 0 has no code.
  uint8_t preflen = 0;
  uint8_t rangelen = 0;
  // Offsets count down from range_low.
  bool is_lower = false;
  bool is_oob = false;
};

class HuffmanTable {
 public:
  static Result<HuffmanTable> build(std::span<const TableLine> lines, Budget& budget);
  // From the data of a Tables segment.
  static Result<HuffmanTable> read_custom(Reader& reader, Budget& budget);

  // Nothing stands for the out-of-band value.
  Result<std::optional<int32_t>> decode(Reader& reader) const;
  Result<int32_t> decode_no_oob(Reader& reader) const;

 private:
  struct Node {
    bool is_leaf() const { return line.preflen != 0; }

    // 0, the root, stands for none.
    uint32_t children[2] = {};
    TableLine line;
  };

  explicit HuffmanTable(Budget& budget) : nodes_(budget) {}

  Result<> insert(const TableLine& line, uint32_t code);

  Buffer<Node> nodes_;
};

// Table B.1 to B.15, by its number. They are built once and serve all threads.
const HuffmanTable& standard_table(unsigned number);

}  // namespace tavorine_jbig2
