/*
 * Decodes base-85 text, five digits to four bytes. decode_into gathers digits in a Group and hands
 * it to write_group when it is full or something other than white space interrupts it.
 */
#include "model/pdf-syntax/filter/ascii_85.h"

#include <utility>

#include "model/pdf-syntax/filter/bounded_output.h"
#include "model/pdf-syntax/leniency.h"
#include "model/pdf-syntax/trivia.h"

namespace pdf_syntax::filter::ascii_85 {
namespace {

constexpr size_t kGroupSize = 5;

// Five digits reach 85^5 - 1 = 4437053124, which is more than 32 bits hold, so the value is kept
// in 64 and checked later.
struct Group {
  uint64_t value = 0;
  size_t digits = 0;

  void add(unsigned digit) {
    value = value * 85 + digit;
    ++digits;
  }
};

// A short group is filled with the highest digit, and gives one byte less than it has digits.
DecodeStatus write_group(Group group, BoundedOutput& output) {
  if (group.digits == 1) leniency::emit(leniency::ASCII85_LENIENT_PARTIAL);
  if (group.digits <= 1) return DecodeStatus::Complete;
  // Taken before the filling below, which raises the digits to five.
  const size_t size = group.digits - 1;
  while (group.digits < kGroupSize) group.add(84);
  // Short groups can overflow too: "uu" is filled up to "uuuuu".
  if (group.value > UINT32_MAX) return DecodeStatus::Overflow;
  for (size_t i = 0; i < size; ++i) {
    if (!output.push(static_cast<uint8_t>(group.value >> (24 - 8 * i)))) {
      return DecodeStatus::TooLarge;
    }
  }
  return DecodeStatus::Complete;
}

DecodeStatus decode_into(support::Bytes input, BoundedOutput& output) {
  constexpr uint8_t kZeros[4] = {};
  Group group;
  for (const uint8_t c : input) {
    const bool is_digit = c >= '!' && c <= 'u';
    if (is_digit) {
      group.add(c - '!');
      if (group.digits < kGroupSize) continue;
    } else if (is_white_space(c)) {
      continue;
    }
    // The exchange leaves an empty group for the next digits. If none was open, write_group adds
    // nothing.
    const DecodeStatus status = write_group(std::exchange(group, {}), output);
    if (status != DecodeStatus::Complete || c == '~') return status;
    if (is_digit) continue;
    if (c != 'z') return DecodeStatus::Damaged;
    if (!output.append(kZeros)) return DecodeStatus::TooLarge;
  }
  return write_group(group, output);
}

}  // namespace

Decoded decode(support::Bytes input, size_t limit) {
  // Only an estimate, since each "z" makes four bytes out of one and the buffer may have to grow.
  BoundedOutput output(limit, input.size() / kGroupSize * 4 + 4);
  return output.finish(decode_into(input, output));
}

}  // namespace pdf_syntax::filter::ascii_85
