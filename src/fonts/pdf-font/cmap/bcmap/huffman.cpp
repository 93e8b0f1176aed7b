/*
 * Reads canonical Huffman codes and decodes bit streams with them. A code is kept as the number of
 * codes of each length plus the symbols in code order, which is enough to decode without building
 * a tree. Truncated or impossible input gives nullopt.
 */
#include "fonts/pdf-font/cmap/bcmap/huffman.h"

namespace pdf_font::cmap::bcmap {
namespace {

constexpr uint8_t kMaxCodeLength = 32;

}  // namespace

std::optional<HuffmanCode> HuffmanCode::parse(support::BinaryReader& reader, size_t symbol_size) {
  const auto symbol_count = reader.read<uint16_t>();
  const auto longest = reader.read<uint8_t>();
  if (!symbol_count || !longest) return std::nullopt;
  HuffmanCode code;
  // A code without symbols ends after these three bytes. With no levels, it can decode only a
  // count of 0.
  if (*symbol_count == 0) return code;
  if (*longest > kMaxCodeLength) return std::nullopt;

  size_t total = 0;
  while (code.counts_.size() < *longest) {
    const auto count = reader.read<uint16_t>();
    if (!count) return std::nullopt;
    code.counts_.push_back(*count);
    total += *count;
  }
  // One symbol is read for each counted code, which keeps the index computed in decode within
  // symbols_.
  while (code.symbols_.size() < total) {
    const auto symbol = read_number(reader, symbol_size);
    if (!symbol) return std::nullopt;
    code.symbols_.push_back(*symbol);
  }
  return code;
}

std::optional<std::vector<uint32_t>> HuffmanCode::decode(support::Bytes stream,
                                                         size_t count) const {
  const size_t bit_count = stream.size() * 8;
  // Each symbol takes at least one bit, so an impossible count is refused before memory is
  // reserved for it.
  if (count > bit_count) return std::nullopt;
  std::vector<uint32_t> decoded(count);
  size_t bit = 0;
  for (uint32_t& symbol : decoded) {
    // At each level of the code's tree the leaves come first. `node` is a place within the level.
    uint64_t node = 0;
    size_t shorter_codes = 0;
    // With counts 1, 2 the codes are 0, 10 and 11. For bits 10, the first level gives node 1,
    // which is no leaf, so node becomes 0 and shorter_codes 1. The second gives node 0, a leaf,
    // hence symbols_[1].
    for (size_t level = 0;; ++level, ++bit) {
      if (level == counts_.size() || bit == bit_count) return std::nullopt;
      node = node * 2 + (stream[bit / 8] >> (7 - bit % 8) & 1);
      if (node < counts_[level]) break;
      node -= counts_[level];
      shorter_codes += counts_[level];
    }
    ++bit;
    symbol = symbols_[shorter_codes + node];
  }
  return decoded;
}

std::optional<HuffmanTables> decode_tables(support::Bytes data) {
  support::BinaryReader reader(data);
  // The codes lie back to back, so the second can be found only by parsing the first to its end.
  auto deltas = HuffmanCode::parse(reader, sizeof(uint32_t));
  auto lengths = HuffmanCode::parse(reader, sizeof(uint8_t));
  if (!deltas || !lengths) return std::nullopt;
  return HuffmanTables{std::move(*deltas), std::move(*lengths)};
}

std::optional<uint32_t> read_number(support::BinaryReader& reader, size_t size) {
  const auto bytes = reader.read_bytes(size);
  if (!bytes) return std::nullopt;
  return support::big_endian_value<uint32_t>(*bytes);
}

}  // namespace pdf_font::cmap::bcmap
