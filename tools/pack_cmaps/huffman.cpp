/*
 * Builds a canonical Huffman code from symbol counts and writes its table and the coded bits. Only
 * the code lengths come from the tree; the codes follow from the lengths and the order of the
 * symbols, so the table can do without them.
 */
#include "huffman.h"

#include <fmt/core.h>

#include <algorithm>
#include <stdexcept>

namespace pack_cmaps {
namespace {

std::map<uint32_t, size_t> code_lengths(const Frequencies& frequencies) {
  // The symbols of each subtree, under its weight and, to break ties, its lowest symbol.
  std::map<std::pair<uint64_t, uint32_t>, std::vector<uint32_t>> subtrees;
  std::map<uint32_t, size_t> lengths;
  for (const auto& [symbol, frequency] : frequencies) {
    subtrees[{frequency, symbol}] = {symbol};
    // A lone symbol is never merged and would be left with a code of no bits.
    lengths[symbol] = frequencies.size() == 1 ? 1 : 0;
  }
  while (subtrees.size() > 1) {
    // The two lightest subtrees come first in the map. For counts of 5, 2 and 1, the last two
    // merge into 3 and then join the first, which gives lengths 1, 2 and 2.
    auto merged = subtrees.extract(subtrees.begin());
    const auto other = subtrees.extract(subtrees.begin());
    merged.key() = {merged.key().first + other.key().first,
                    std::min(merged.key().second, other.key().second)};
    merged.mapped().insert(merged.mapped().end(), other.mapped().begin(), other.mapped().end());
    for (const uint32_t symbol : merged.mapped()) ++lengths[symbol];
    subtrees.insert(std::move(merged));
  }
  return lengths;
}

}  // namespace

HuffmanEncoder::HuffmanEncoder(const Frequencies& frequencies) {
  for (const auto& [symbol, length] : code_lengths(frequencies)) {
    if (length > 32) throw std::runtime_error("a Huffman code is longer than 32 bits");
    symbols_by_length_.resize(std::max(symbols_by_length_.size(), length));
    symbols_by_length_[length - 1].push_back(symbol);
  }
  Code next;
  for (const auto& symbols : symbols_by_length_) {
    // Each added bit doubles the next free code, so no shorter code begins a longer one. Lengths
    // 1, 2 and 2 give 0, 10 and 11.
    next = {next.bits << 1, next.length + 1};
    for (const uint32_t symbol : symbols) codes_[symbol] = {next.bits++, next.length};
  }
}

void HuffmanEncoder::write_table(support::ByteVector& out, size_t symbol_size) const {
  append_number(out, codes_.size(), 2);
  append_number(out, symbols_by_length_.size(), 1);
  for (const auto& symbols : symbols_by_length_) append_number(out, symbols.size(), 2);
  for (const auto& symbols : symbols_by_length_) {
    for (const uint32_t symbol : symbols) append_number(out, symbol, symbol_size);
  }
}

support::ByteVector HuffmanEncoder::encode(std::span<const uint32_t> symbols) const {
  support::ByteVector stream;
  size_t written = 0;
  for (const uint32_t symbol : symbols) {
    const Code code = codes_.at(symbol);
    // Bits go out highest first and fill each byte from its top: 0 and then 10 make 01000000.
    for (size_t bit = code.length; bit-- > 0; ++written) {
      if (written % 8 == 0) stream.push_back(0);
      stream.back() |= (code.bits >> bit & 1) << (7 - written % 8);
    }
  }
  return stream;
}

void append_number(support::ByteVector& out, uint64_t value, size_t size) {
  // `size` must stay below 8, since a shift by 64 bits is undefined.
  if (value >> (8 * size) != 0) {
    throw std::runtime_error(fmt::format("{} does not fit {} bytes", value, size));
  }
  while (size-- > 0) out.push_back(static_cast<uint8_t>(value >> (8 * size)));
}

}  // namespace pack_cmaps
