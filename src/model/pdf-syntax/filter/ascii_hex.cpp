/*
 * Decodes hexadecimal text through a table of digit values. The allocating decode sizes its buffer
 * for the worst case, lets decode_into fill it, and cuts it to what was written.
 */
#include "model/pdf-syntax/filter/ascii_hex.h"

#include <algorithm>

#include "base/support/ascii.h"
#include "model/pdf-syntax/trivia.h"

namespace pdf_syntax::filter::ascii_hex {
namespace {

// Cannot be mistaken for a digit, whose value is at most 15.
constexpr uint8_t kNoDigit = 0xFF;

constexpr auto kDigitValues = [] {
  std::array<uint8_t, 256> values{};
  for (char32_t c = 0; c < values.size(); ++c) {
    values[c] = support::hex_digit_value(c).value_or(kNoDigit);
  }
  return values;
}();

}  // namespace

Written decode_into(support::Bytes input, uint8_t* out) {
  size_t digits = 0;
  for (const uint8_t c : input) {
    if (const uint8_t value = kDigitValues[c]; value != kNoDigit) {
      uint8_t& byte = out[digits / 2];
      // The first digit of a pair overwrites the byte and clears its low half, so "4A7" ends as 4A
      // 70 without further work.
      byte = digits++ % 2 == 0 ? value << 4 : byte | value;
    } else if (c == '>') {
      break;
    } else if (!is_white_space(c)) {
      // Drops a half-filled byte, whereas the normal end below rounds up and keeps it.
      return {.size = digits / 2, .is_damaged = true};
    }
  }
  return {.size = (digits + 1) / 2};
}

Decoded decode(support::Bytes input, size_t limit) {
  // The input bounds the output here, so the limit can wait.
  support::ByteVector data((input.size() + 1) / 2);
  const Written written = decode_into(input, data.data());
  if (written.size > std::min(limit, kMaxDecodedSize)) return {{}, DecodeStatus::TooLarge};
  data.resize(written.size);
  return {std::move(data), written.is_damaged ? DecodeStatus::Damaged : DecodeStatus::Complete};
}

}  // namespace pdf_syntax::filter::ascii_hex
