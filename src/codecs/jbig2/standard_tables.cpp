/*
 * Supplies the standard Huffman tables B.1 to B.15 by number. They are written down in a compact
 * form whose sums are checked at compile time, and the first request expands them into lines and
 * builds the decoding tables from those. From then on standard_table hands out references into one
 * shared set.
 */
#include <array>

#include "codecs/jbig2/huffman_table.h"

namespace tavorine_jbig2 {
namespace {

// Ranges that follow one another from `low` up to `high`, and the code lengths of the lines around
// them, 0 for a line that the table lacks.
struct StandardTable {
  // `high` is the first value past the ranges. In B.1 the lines cover 16, 256 and 65536 values
  // from 0 on, which leads to 65808.
  int32_t low, high;
  uint8_t lower_preflen, upper_preflen, oob_preflen;
  // Ends with a 0.
  std::array<uint8_t, 20> preflen;
  // Line i covers 1 << rangelen[i] values. A 0 is a valid entry here, a range of one value, so the
  // end of the lines can be told from preflen alone.
  std::array<uint8_t, 20> rangelen;
};

// The order matters: table B.n is found at index n - 1.
constexpr StandardTable kTables[] = {
    // B.1
    {0, 65808, 0, 3, 0, {1, 2, 3}, {4, 8, 16}},
    // B.2
    {0, 75, 0, 6, 6, {1, 2, 3, 4, 5}, {0, 0, 0, 3, 6}},
    // B.3
    {-256, 75, 8, 7, 6, {8, 1, 2, 3, 4, 5}, {8, 0, 0, 0, 3, 6}},
    // B.4
    {1, 76, 0, 5, 0, {1, 2, 3, 4, 5}, {0, 0, 0, 3, 6}},
    // B.5
    {-255, 76, 7, 6, 0, {7, 1, 2, 3, 4, 5}, {8, 0, 0, 0, 3, 6}},
    // B.6
    {-2048,
     2048,
     6,
     6,
     0,
     {5, 4, 4, 4, 5, 5, 4, 2, 3, 3, 4, 4},
     {10, 9, 8, 7, 6, 5, 5, 7, 7, 8, 9, 10}},
    // B.7
    {-1024,
     2048,
     5,
     5,
     0,
     {4, 3, 4, 5, 5, 4, 4, 5, 5, 4, 3, 3, 3},
     {9, 8, 7, 6, 5, 5, 5, 5, 6, 7, 8, 9, 10}},
    // B.8
    {-15,
     1670,
     9,
     9,
     2,
     {9, 8, 8, 9, 7, 4, 2, 5, 6, 3, 6, 4, 4, 5, 5, 6, 7, 6},
     {3, 1, 1, 0, 0, 0, 1, 0, 0, 4, 1, 4, 5, 6, 7, 7, 8, 10}},
    // B.9
    {-31,
     3339,
     9,
     9,
     2,
     {8, 9, 8, 9, 7, 4, 3, 3, 5, 6, 3, 6, 4, 4, 5, 5, 6, 7, 6},
     {4, 2, 2, 1, 1, 1, 1, 1, 1, 1, 5, 2, 5, 6, 7, 8, 8, 9, 11}},
    // B.10
    {-21,
     4166,
     8,
     8,
     2,
     {7, 8, 7, 5, 2, 5, 6, 7, 8, 2, 5, 6, 6, 6, 6, 6, 6, 7},
     {4, 0, 0, 0, 2, 0, 0, 0, 0, 6, 5, 5, 6, 7, 8, 9, 10, 11}},
    // B.11
    {1, 141, 0, 7, 0, {1, 2, 4, 4, 5, 5, 6, 7, 7, 7, 7, 7}, {0, 1, 0, 1, 1, 2, 2, 2, 3, 4, 5, 6}},
    // B.12
    {1, 73, 0, 8, 0, {1, 2, 3, 5, 5, 6, 7, 7, 7, 7, 7, 8}, {0, 0, 1, 0, 1, 1, 0, 1, 2, 3, 4, 5}},
    // B.13
    {1, 141, 0, 7, 0, {1, 3, 4, 5, 4, 3, 6, 6, 6, 6, 6, 7}, {0, 0, 0, 0, 1, 3, 1, 2, 3, 4, 5, 6}},
    // B.14
    {-2, 3, 0, 0, 0, {3, 3, 1, 3, 3}, {0, 0, 0, 0, 0}},
    // B.15
    {-24, 25, 7, 7, 0, {7, 6, 5, 4, 3, 1, 3, 4, 5, 6, 7}, {4, 2, 1, 0, 0, 0, 0, 0, 1, 2, 4}},
};

// Whether the ranges end at `high`, and the codes use up the code space exactly.
constexpr bool is_complete(const StandardTable& table) {
  // A code of n bits takes up 1 / 2^n of the code space, counted here in units of 1 / 65536. In
  // B.1 the lengths 1, 2 and 3 and the 3 of the upper line give 32768 + 16384 + 8192 + 8192 =
  // 65536.
  constexpr unsigned kSpace = 1 << 16;
  const auto share = [](uint8_t length) { return length == 0 ? 0 : kSpace >> length; };
  unsigned used =
      share(table.lower_preflen) + share(table.upper_preflen) + share(table.oob_preflen);
  int32_t end = table.low;
  for (size_t i = 0; table.preflen[i] != 0; ++i) {
    used += share(table.preflen[i]);
    end += 1 << table.rangelen[i];
  }
  return used == kSpace && end == table.high;
}
// A mistyped entry that upsets either sum stops the build instead of a decode.
static_assert(std::ranges::all_of(kTables, is_complete));

std::vector<TableLine> lines_of(const StandardTable& table) {
  std::vector<TableLine> lines;
  int32_t low = table.low;
  for (size_t i = 0; table.preflen[i] != 0; ++i) {
    lines.push_back({low, table.preflen[i], table.rangelen[i]});
    low += 1 << table.rangelen[i];
  }
  // The standard assigns codes of equal length in the order of the lines, so the lower, upper and
  // out-of-band lines have to follow the ranges in this sequence. The lower line starts just below
  // the ranges, at -257 for B.3.
  lines.push_back({.range_low = table.low - 1,
                   .preflen = table.lower_preflen,
                   .rangelen = 32,
                   .is_lower = true});
  lines.push_back({.range_low = table.high, .preflen = table.upper_preflen, .rangelen = 32});
  lines.push_back({.preflen = table.oob_preflen, .is_oob = true});
  return lines;
}

struct StandardHuffmanTables {
  StandardHuffmanTables() {
    for (const StandardTable& table : kTables) {
      tables.push_back(HuffmanTable::build(lines_of(table), budget).value());
    }
  }

  // Declared ahead of the tables, so it is destroyed after them.
  Budget budget;
  std::vector<HuffmanTable> tables;
};

}  // namespace

const HuffmanTable& standard_table(unsigned number) {
  // Built once, on the first call, even if several threads make that call together.
  static const StandardHuffmanTables standard;
  // Valid numbers are 1 to 15. For 0 the subtraction wraps around, and at() throws as it does for
  // 16.
  return standard.tables.at(number - 1);
}

}  // namespace tavorine_jbig2
