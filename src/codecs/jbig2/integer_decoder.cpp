/*
 * Rebuilds integers and symbol IDs from single arithmetic-coded bits, where the bits already read
 * choose the statistics for the next.
 */
#include "codecs/jbig2/integer_decoder.h"

namespace tavorine_jbig2 {

std::optional<int32_t> IntegerDecoder::decode(ArithmeticDecoder& decoder) {
  static constexpr struct {
    unsigned bits;
    uint32_t offset;
  } kRanges[] = {{2, 0}, {4, 4}, {6, 20}, {8, 84}, {12, 340}, {32, 4436}};

  uint32_t history = 1;
  const auto next_bit = [&] {
    const uint32_t bit = decoder.decode(contexts_[history]);
    // Keeps a leading 1 and, once that has reached bit 8, the last eight bits, so the index stays
    // below 512.
    history = (history & 0x100) | ((history << 1 | bit) & 0x1FF);
    return bit;
  };

  const bool negative = next_bit();
  size_t range = 0;
  while (range + 1 < std::size(kRanges) && next_bit()) ++range;
  uint32_t value = 0;
  for (unsigned i = 0; i < kRanges[range].bits; ++i) value = value << 1 | next_bit();
  // 10 is coded as the sign 0, then 1 0 for the second range, then 0110, as 6 + 4 = 10.
  value += kRanges[range].offset;
  // Minus zero is the out-of-band value.
  if (negative && value == 0) return std::nullopt;
  return static_cast<int32_t>(negative ? 0 - value : value);
}

Result<SymbolIdDecoder> SymbolIdDecoder::create(unsigned code_length, Budget& budget) {
  TRY_ASSIGN(auto contexts, Buffer<Context>::create(uint64_t{1} << code_length, budget));
  return SymbolIdDecoder(std::move(contexts));
}

uint32_t SymbolIdDecoder::decode(ArithmeticDecoder& decoder) {
  size_t history = 1;
  while (history < contexts_.size()) history = history << 1 | decoder.decode(contexts_[history]);
  // With length 2, the bits 1 and 0 take the history from 1 over 3 to 6, and 6 - 4 = 2.
  return static_cast<uint32_t>(history - contexts_.size());
}

}  // namespace tavorine_jbig2
