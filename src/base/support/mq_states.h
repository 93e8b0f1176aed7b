// The probability estimation of the MQ arithmetic coder, which JBIG2 (ITU-T T.88, Table E.1) and
// JPEG 2000 (ITU-T T.800, Table C.2) have in common.
#pragma once

#include <array>
#include <cstdint>

namespace support {

struct MqState {
  uint16_t qe;
  uint8_t next_mps;
  uint8_t next_lps;
  bool switch_mps;
};

inline constexpr std::array<MqState, 47> QE_TABLE = {{
    {0x5601, 1, 1, true},    {0x3401, 2, 6, false},   {0x1801, 3, 9, false},
    {0x0AC1, 4, 12, false},  {0x0521, 5, 29, false},  {0x0221, 38, 33, false},
    {0x5601, 7, 6, true},    {0x5401, 8, 14, false},  {0x4801, 9, 14, false},
    {0x3801, 10, 14, false}, {0x3001, 11, 17, false}, {0x2401, 12, 18, false},
    {0x1C01, 13, 20, false}, {0x1601, 29, 21, false}, {0x5601, 15, 14, true},
    {0x5401, 16, 14, false}, {0x5101, 17, 15, false}, {0x4801, 18, 16, false},
    {0x3801, 19, 17, false}, {0x3401, 20, 18, false}, {0x3001, 21, 19, false},
    {0x2801, 22, 19, false}, {0x2401, 23, 20, false}, {0x2201, 24, 21, false},
    {0x1C01, 25, 22, false}, {0x1801, 26, 23, false}, {0x1601, 27, 24, false},
    {0x1401, 28, 25, false}, {0x1201, 29, 26, false}, {0x1101, 30, 27, false},
    {0x0AC1, 31, 28, false}, {0x09C1, 32, 29, false}, {0x08A1, 33, 30, false},
    {0x0521, 34, 31, false}, {0x0441, 35, 32, false}, {0x02A1, 36, 33, false},
    {0x0221, 37, 34, false}, {0x0141, 38, 35, false}, {0x0111, 39, 36, false},
    {0x0085, 40, 37, false}, {0x0049, 41, 38, false}, {0x0025, 42, 39, false},
    {0x0015, 43, 40, false}, {0x0009, 44, 41, false}, {0x0005, 45, 42, false},
    {0x0001, 45, 43, false}, {0x5601, 46, 46, false},
}};

// The same table for contexts of one byte, which hold twice the state's index plus the more
// probable symbol. The successors are such bytes, with the switch already applied.
struct MqTransition {
  uint16_t qe;
  uint8_t after_mps;
  uint8_t after_lps;
};

inline constexpr auto kMqTransitions = [] {
  std::array<MqTransition, 2 * QE_TABLE.size()> table{};
  for (unsigned context = 0; context < table.size(); ++context) {
    const MqState& state = QE_TABLE[context / 2];
    const unsigned mps = context % 2;
    table[context] = {state.qe, static_cast<uint8_t>(2 * state.next_mps + mps),
                      static_cast<uint8_t>(2 * state.next_lps + (mps ^ state.switch_mps))};
  }
  return table;
}();

}  // namespace support
