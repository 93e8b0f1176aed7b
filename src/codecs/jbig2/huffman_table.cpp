/*
 * Builds a binary tree from lines that each give a code length and a range of numbers, and decodes
 * by walking it bit by bit. The codes follow from the lengths alone. A custom table is first read
 * from a stream as such lines and then built in the same way. At a leaf, decoding reads an offset
 * and applies it to the start of the range, unless the leaf is the out-of-band one.
 */
#include "codecs/jbig2/huffman_table.h"

#include <array>

namespace tavorine_jbig2 {
namespace {

constexpr unsigned kMaxCodeLength = 32;

}  // namespace

Result<HuffmanTable> HuffmanTable::build(std::span<const TableLine> lines, Budget& budget) {
  TRY(budget.spend(lines.size(), kMaxCodeLength));
  std::array<uint32_t, kMaxCodeLength + 1> counts{};
  for (const TableLine& line : lines) {
    if (line.preflen > kMaxCodeLength) return fail(HuffmanError::MalformedTable);
    if (line.preflen != 0) ++counts[line.preflen];
  }
  std::array<uint32_t, kMaxCodeLength + 1> next_code{};
  for (unsigned length = 1; length <= kMaxCodeLength; ++length) {
    // Shorter codes come first, and codes of one length count up in the order of their lines.
    // Lengths 1, 2, 2 give next_code 0 for length 1 and (0 + 1) * 2 = 2 for length 2, hence the
    // codes 0, 10 and 11.
    next_code[length] = (next_code[length - 1] + counts[length - 1]) * 2;
  }

  HuffmanTable table(budget);
  TRY(table.nodes_.push_back({}));
  for (const TableLine& line : lines) {
    if (line.preflen != 0) TRY(table.insert(line, next_code[line.preflen]++));
  }
  return table;
}

Result<> HuffmanTable::insert(const TableLine& line, uint32_t code) {
  uint32_t node = 0;
  for (unsigned position = line.preflen; position-- > 0;) {
    // A leaf here means that a shorter code is the beginning of this one.
    if (nodes_[node].is_leaf()) return fail(HuffmanError::MalformedTable);
    const unsigned bit = bit_field(code, position);
    if (nodes_[node].children[bit] == 0) {
      nodes_[node].children[bit] = static_cast<uint32_t>(nodes_.size());
      TRY(nodes_.push_back({}));
    }
    node = nodes_[node].children[bit];
  }
  nodes_[node].line = line;
  return {};
}

Result<HuffmanTable> HuffmanTable::read_custom(Reader& reader, Budget& budget) {
  uint8_t flags = 0;
  int32_t low = 0;
  int32_t high = 0;
  TRY(reader.read_fields(flags, low, high));
  // For flags 0x0E the prefix lengths take 7 + 1 = 8 bits and the range lengths 0 + 1 = 1.
  const unsigned prefix_bits = bit_field(flags, 1, 3) + 1;
  const unsigned range_bits = bit_field(flags, 4, 3) + 1;

  Buffer<TableLine> lines(budget);
  const auto add_line = [&](TableLine line) -> Result<> {
    TRY_ASSIGN(line.preflen, reader.read_bits(prefix_bits, HuffmanError::InvalidCode));
    return lines.push_back(line);
  };

  int32_t current = low;
  while (current < high) {
    TRY(add_line({.range_low = current}));
    TRY_ASSIGN(const uint32_t length, reader.read_bits(range_bits, HuffmanError::InvalidCode));
    if (length >= 32) return fail(HuffmanError::InvalidCode);
    lines[lines.size() - 1].rangelen = static_cast<uint8_t>(length);
    const auto next = support::checked_add<int32_t>(current, int64_t{1} << length);
    if (!next) return fail(HuffmanError::InvalidCode);
    // The next range starts where this one ends, so the last may reach past `high`, and the upper
    // line starts after it.
    current = *next;
  }
  TRY(add_line(
      {.range_low = static_cast<int32_t>(int64_t{low} - 1), .rangelen = 32, .is_lower = true}));
  TRY(add_line({.range_low = current, .rangelen = 32}));
  if (bit_field(flags, 0)) TRY(add_line({.is_oob = true}));
  return build(lines, budget);
}

Result<std::optional<int32_t>> HuffmanTable::decode(Reader& reader) const {
  const Node* node = nodes_.data();
  size_t length = 0;
  for (uint64_t bits = reader.peek(); !node->is_leaf(); bits <<= 1) {
    // Bits beyond the end of the data must not pass for a code.
    if (++length > reader.remaining_bits()) return fail(ParseError::UnexpectedEof);
    const uint32_t child = node->children[bits >> 63];
    if (child == 0) return fail(HuffmanError::InvalidCode);
    node = &nodes_[child];
  }
  reader.skip(length);

  const TableLine& line = node->line;
  if (line.is_oob) return std::nullopt;
  TRY_ASSIGN(const uint32_t offset, reader.read_bits(line.rangelen, HuffmanError::InvalidCode));
  // Unsigned arithmetic wraps, where signed overflow would be undefined. Downwards from -1, an
  // offset of 3 gives -4.
  const auto low = static_cast<uint32_t>(line.range_low);
  return static_cast<int32_t>(line.is_lower ? low - offset : low + offset);
}

Result<int32_t> HuffmanTable::decode_no_oob(Reader& reader) const {
  TRY_ASSIGN(const auto value, decode(reader));
  if (!value) return fail(HuffmanError::UnexpectedOob);
  return *value;
}

}  // namespace tavorine_jbig2
