/*
 * Turns lists of code words into the three lookup tables of the decoder while compiling. A word's
 * place in its list gives its value, and add_codes writes that value with the word's length to the
 * indexes that begin with the word. One lookup on the next 13 bits for a run, or 7 for a mode,
 * thus finds a code of whatever length. The assertions at the end check that the tables have gaps
 * just where read_code expects them.
 */
#include "codecs/ccitt/codes.h"

#include <string_view>

#include "base/support/enum_table.h"

namespace tavorine_ccitt {
namespace {

// Runs of 0 to 63.
constexpr std::string_view kWhiteTerminating =
    "00110101 000111 0111 1000 1011 1100 1110 1111 "
    "10011 10100 00111 01000 001000 000011 110100 110101 "
    "101010 101011 0100111 0001100 0001000 0010111 0000011 0000100 "
    "0101000 0101011 0010011 0100100 0011000 00000010 00000011 00011010 "
    "00011011 00010010 00010011 00010100 00010101 00010110 00010111 00101000 "
    "00101001 00101010 00101011 00101100 00101101 00000100 00000101 00001010 "
    "00001011 01010010 01010011 01010100 01010101 00100100 00100101 01011000 "
    "01011001 01011010 01011011 01001010 01001011 00110010 00110011 00110100 ";
// The order is the meaning: the first word is a run of 0, the third, 11, a run of 2. A word left
// out would shift all that follow.
constexpr std::string_view kBlackTerminating =
    "0000110111 010 11 10 "
    "011 0011 0010 00011 "
    "000101 000100 0000100 0000101 "
    "0000111 00000100 00000111 000011000 "
    "0000010111 0000011000 0000001000 00001100111 "
    "00001101000 00001101100 00000110111 00000101000 "
    "00000010111 00000011000 000011001010 000011001011 "
    "000011001100 000011001101 000001101000 000001101001 "
    "000001101010 000001101011 000011010010 000011010011 "
    "000011010100 000011010101 000011010110 000011010111 "
    "000001101100 000001101101 000011011010 000011011011 "
    "000001010100 000001010101 000001010110 000001010111 "
    "000001100100 000001100101 000001010010 000001010011 "
    "000000100100 000000110111 000000111000 000000100111 "
    "000000101000 000001011000 000001011001 000000101011 "
    "000000101100 000001011010 000001100110 000001100111 ";

// Runs of 64 to 1728.
constexpr std::string_view kWhiteMakeUp =
    "11011 10010 010111 0110111 00110110 00110111 01100100 01100101 "
    "01101000 01100111 011001100 011001101 011010010 011010011 011010100 011010101 "
    "011010110 011010111 011011000 011011001 011011010 011011011 010011000 010011001 "
    "010011010 011000 010011011 ";
// The 13-bit words here are among the longest, and set the index width of RunTable. There are 27
// words, so the last stands for 27 * 64 = 1728.
constexpr std::string_view kBlackMakeUp =
    "0000001111 000011001000 000011001001 000001011011 000000110011 000000110100 "
    "000000110101 0000001101100 0000001101101 0000001001010 0000001001011 0000001001100 "
    "0000001001101 0000001110010 0000001110011 0000001110100 0000001110101 0000001110110 "
    "0000001110111 0000001010010 0000001010011 0000001010100 0000001010101 0000001011010 "
    "0000001011011 0000001100100 0000001100101 ";

// Runs of 1792 to 2560, of either colour.
constexpr std::string_view kExtendedMakeUp =
    "00000001000 00000001100 00000001101 000000010010 000000010011 000000010100 "
    "000000010101 000000010110 000000010111 000000011100 000000011101 000000011110 "
    "000000011111 ";

// One word for each mode. The space at the end is needed, since add_codes stores a word only when
// it meets one.
constexpr support::EnumTable<Mode, std::string_view> kModeCodes = {{{Mode::VL3, "0000010 "},
                                                                    {Mode::VL2, "000010 "},
                                                                    {Mode::VL1, "010 "},
                                                                    {Mode::V0, "1 "},
                                                                    {Mode::VR1, "011 "},
                                                                    {Mode::VR2, "000011 "},
                                                                    {Mode::VR3, "0000011 "},
                                                                    {Mode::Pass, "0001 "},
                                                                    {Mode::Horizontal, "001 "}}};

// Gives the code words, each followed by a space, the values from `value` on.
template <unsigned Bits, unsigned Zeros>
constexpr void add_codes(CodeTable<Bits, Zeros>& table, std::string_view words, unsigned value,
                         unsigned step) {
  unsigned prefix = 0;
  // Leading zeros do not show in `prefix`: 011 and 0011 both give 3, and only the length tells
  // them apart.
  uint16_t length = 0;
  for (const char digit : words) {
    if (digit != ' ') {
      prefix = 2 * prefix + (digit == '1');
      ++length;
      continue;
    }
    // All indexes that start with the word, whatever bits follow it. In the 7-bit table 011 has
    // prefix 3 and length 3, so it fills 3 << 4 to (4 << 4) - 1, or 48 to 63. A word longer than
    // `Bits` would make the shift invalid and stop compilation.
    for (unsigned i = prefix << (Bits - length); i < (prefix + 1) << (Bits - length); ++i) {
      // The fields of Code have 12 and 4 bits, enough for the largest run, 2560, and the longest
      // word, 13.
      table.codes[i] = {static_cast<uint16_t>(value), length};
    }
    value += step;
    prefix = length = 0;
  }
}

// Entries start with length 0, which marks them as having no code. No word may begin another: the
// later one would overwrite entries of the earlier, which lacks_only_zeros need not notice.
constexpr RunTable make_run_table(std::string_view terminating, std::string_view make_up) {
  RunTable table;
  add_codes(table, terminating, 0, 1);
  add_codes(table, make_up, kMakeUpStep, kMakeUpStep);
  // These continue the make-up codes, as 1792 is 1728 + 64, and go into both tables because they
  // serve either colour.
  add_codes(table, kExtendedMakeUp, 1792, kMakeUpStep);
  return table;
}

template <unsigned Bits, unsigned Zeros>
constexpr bool lacks_only_zeros(const CodeTable<Bits, Zeros>& table) {
  for (unsigned i = 0; i < 1U << Bits; ++i) {
    // An entry must be empty exactly if its top `Zeros` bits are zero. For runs, 13 bits with 8
    // zeros, those are indexes 0 to 31; for modes, 7 bits with 6, they are 0 and 1. read_code
    // relies on this: with fewer than `Zeros` bits left, it takes an empty entry for the end of
    // the data, not for a bad code.
    if ((table.codes[i].length == 0) != (i >> (Bits - Zeros) == 0)) return false;
  }
  return true;
}

}  // namespace

// The extern declarations in the header give these constants external linkage. Without them,
// constexpr would keep the tables private to this file and the row decoder could not link to them.
constexpr RunTable kWhiteRuns = make_run_table(kWhiteTerminating, kWhiteMakeUp);
constexpr RunTable kBlackRuns = make_run_table(kBlackTerminating, kBlackMakeUp);
constexpr ModeTable kModes = [] {
  ModeTable table;
  for (unsigned mode = 0; mode < kModeCodes.kSize; ++mode) {
    // The value stored is the enumerator's number, which the row decoder casts back to Mode. It
    // also subtracts V0 to get an offset: VR1 is 4 - 3 = 1.
    add_codes(table, kModeCodes[static_cast<Mode>(mode)], mode, 1);
  }
  return table;
}();

// A mistyped word that leaves a gap, or fills part of the zero prefix, fails here and not while
// decoding. Words swapped within a list still pass.
static_assert(lacks_only_zeros(kWhiteRuns));
static_assert(lacks_only_zeros(kBlackRuns));
static_assert(lacks_only_zeros(kModes));

}  // namespace tavorine_ccitt
