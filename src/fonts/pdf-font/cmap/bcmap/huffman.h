#pragma once

#include <optional>
#include <vector>

#include "base/support/binary_reader.h"

namespace pdf_font::cmap::bcmap {

// A canonical Huffman code.
class HuffmanCode {
 public:
  // Reads a code whose symbols are stored in `symbol_size` bytes each.
  static std::optional<HuffmanCode> parse(support::BinaryReader& reader, size_t symbol_size);

  // The first `count` symbols of a stream, whose bytes are read from their highest bit down.
  std::optional<std::vector<uint32_t>> decode(support::Bytes stream, size_t count) const;

 private:
  // The number of codes of 1 bit, of 2 bits, and so on.
  std::vector<uint16_t> counts_;
  // In the order of their codes.
  std::vector<uint32_t> symbols_;
};

// The two codes that all binary CMaps share.
struct HuffmanTables {
  HuffmanCode delta_table;
  HuffmanCode length_table;
};

std::optional<HuffmanTables> decode_tables(support::Bytes data);

// An unsigned big-endian number of up to four bytes.
std::optional<uint32_t> read_number(support::BinaryReader& reader, size_t size);

}  // namespace pdf_font::cmap::bcmap
