#pragma once

#include <map>
#include <span>
#include <vector>

#include "base/support/bytes.h"

namespace pack_cmaps {

using Frequencies = std::map<uint32_t, uint64_t>;

// A canonical Huffman code. The same frequencies always give the same code.
class HuffmanEncoder {
 public:
  explicit HuffmanEncoder(const Frequencies& frequencies);

  void write_table(support::ByteVector& out, size_t symbol_size) const;
  // Padded to a whole byte.
  support::ByteVector encode(std::span<const uint32_t> symbols) const;

 private:
  struct Code {
    uint32_t bits = 0;
    size_t length = 0;
  };

  // The symbols with codes of 1 bit, of 2 bits, and so on, each list ascending.
  std::vector<std::vector<uint32_t>> symbols_by_length_;
  std::map<uint32_t, Code> codes_;
};

// Appends the low `size` bytes of `value`, highest first. Throws if that loses any.
void append_number(support::ByteVector& out, uint64_t value, size_t size);

}  // namespace pack_cmaps
