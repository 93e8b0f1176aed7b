// The code words of ITU-T T.4 (tables 2 to 4), as lookup tables.
#pragma once

#include <array>
#include <cstdint>

namespace tavorine_ccitt {

// A length of 0 means that no code starts so.
struct Code {
  uint16_t value : 12;
  uint16_t length : 4;
};

// Indexed by the next `Bits` bits. Only the prefix of `InvalidZeros` zeros has no code.
template <unsigned Bits, unsigned InvalidZeros>
struct CodeTable {
  // `window` holds the next bits from its top down.
  constexpr Code find(uint64_t window) const { return codes[window >> (64 - Bits)]; }

  std::array<Code, (1U << Bits)> codes{};
};

// Run lengths from this one on are make-up codes, which another code follows.
inline constexpr unsigned kMakeUpStep = 64;

// The vertical modes are ordered by their offset from b1.
enum class Mode : uint8_t { VL3, VL2, VL1, V0, VR1, VR2, VR3, Pass, Horizontal };

using RunTable = CodeTable<13, 8>;
using ModeTable = CodeTable<7, 6>;

extern const RunTable kWhiteRuns;
extern const RunTable kBlackRuns;
extern const ModeTable kModes;

}  // namespace tavorine_ccitt
