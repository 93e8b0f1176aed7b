/*
 * Turns bytes into Base64 or hexadecimal text, and Base64 back into bytes. Both Base64 directions
 * shift input into the low end of a 32-bit accumulator and take finished groups from its top
 * `count` pending bits. Bits already used are not cleared; they are masked off or shifted out.
 */
#include "base/support/binary_text.h"

#include "base/support/ascii.h"

namespace support {
namespace {

constexpr std::string_view digits_of(Base64Alphabet alphabet) {
  return alphabet == Base64Alphabet::Standard
             ? "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"
             : "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
}

std::optional<uint32_t> digit_value(char c, Base64Alphabet alphabet) {
  if (is_ascii_upper(c)) return c - 'A';
  if (is_ascii_lower(c)) return c - 'a' + 26;
  if (is_ascii_digit(c)) return c - '0' + 52;
  // Starting at index 62 leaves only the two digits in which the alphabets differ.
  if (const size_t i = digits_of(alphabet).find(c, 62); i != std::string_view::npos) return i;
  return std::nullopt;
}

}  // namespace

std::string to_base64(Bytes bytes, Base64Alphabet alphabet) {
  const std::string_view digits = digits_of(alphabet);
  std::string text;
  uint32_t bits = 0;
  int count = 0;
  for (const uint8_t byte : bytes) {
    bits = bits << 8 | byte;
    // Three bytes make four digits: the first leaves 2 bits over, the second 4, and the third
    // yields two digits and leaves none.
    for (count += 8; count >= 6; count -= 6) text += digits[bits >> (count - 6) & 63];
  }
  // The 2 or 4 bits left over are filled up with zeros on the right.
  if (count > 0) text += digits[bits << (6 - count) & 63];
  // The unsigned negation gives the distance to the next multiple of 4: 2 characters get two
  // signs, 3 get one, 4 none.
  if (alphabet == Base64Alphabet::Standard) text.append(-text.size() % 4, '=');
  return text;
}

std::optional<ByteVector> from_base64(std::string_view text, Base64Alphabet alphabet) {
  constexpr std::string_view kPaddingAndSpace = "= \t\r\n\f";
  // For text of nothing but padding the search gives npos, and adding 1 wraps to 0, which leaves
  // the text empty.
  text = text.substr(0, text.find_last_not_of(kPaddingAndSpace) + 1);
  ByteVector bytes;
  bytes.reserve(text.size() / 4 * 3 + 2);
  uint32_t bits = 0;
  int count = 0;
  for (const char c : text) {
    const auto value = digit_value(c, alphabet);
    if (!value) {
      // The search skips index 0, so "=" before a later digit is refused while white space passes.
      if (kPaddingAndSpace.find(c, 1) == std::string_view::npos) return std::nullopt;
      continue;
    }
    bits = bits << 6 | *value;
    count += 6;
    if (count < 8) continue;
    count -= 8;
    bytes.push_back(static_cast<uint8_t>(bits >> count));
  }
  if (count == 6) return std::nullopt;  // one digit cannot make a byte
  return bytes;
}

std::string to_hex(Bytes bytes) {
  constexpr std::string_view kDigits = "0123456789abcdef";
  std::string text;
  for (const uint8_t byte : bytes) text += {kDigits[byte >> 4], kDigits[byte & 15]};
  return text;
}

}  // namespace support
