/*
 * Undoes the encryption of eexec sections and of single charstrings. Both use the same running
 * cipher with different start keys, and `decrypt` also turns hexadecimal text into bytes first.
 */
#include "fonts/pdf-font/font/type1/decrypt.h"

#include <algorithm>

#include "base/support/ascii.h"
#include "fonts/pdf-font/postscript/characters.h"

namespace pdf_font::font::type1 {
namespace {

constexpr uint32_t kEexecKey = 55665;
constexpr uint32_t kCharstringKey = 4330;
constexpr size_t kRandomBytes = 4;

// Only the low 16 bits of the key count, and the high ones never reach them.
void decrypt_in_place(support::MutableBytes bytes, uint32_t key) {
  for (uint8_t& byte : bytes) {
    // The next key depends on the ciphertext, so the byte is saved before it is overwritten.
    const uint32_t cipher = byte;
    byte = static_cast<uint8_t>(cipher ^ (key >> 8));
    key = key * 52845 + (cipher * 52845 + 22719);
  }
}

bool is_hex_digit(uint8_t c) { return support::hex_digit_value(c).has_value(); }

// Up to the first byte that is neither a digit nor white space.
support::ByteVector decode_hex_prefix(std::string_view text) {
  support::ByteVector bytes(text.size() / 2 + 1);
  size_t digits = 0;
  for (const uint8_t c : text) {
    if (postscript::is_white_space(c)) continue;
    const auto value = support::hex_digit_value(c);
    if (!value) break;
    // The first digit of a pair fills the high half: 4 and 1 give 0x41. A last digit without a
    // partner leaves the low half zero.
    bytes[digits / 2] |= *value << (digits % 2 == 0 ? 4 : 0);
    ++digits;
  }
  bytes.resize((digits + 1) / 2);
  return bytes;
}

}  // namespace

std::optional<support::ByteVector> decrypt(std::string_view section) {
  if (section.size() < kRandomBytes) return std::nullopt;
  // Binary data is recognised by a non-digit among its first four bytes.
  const bool is_hex = std::ranges::all_of(section.substr(0, kRandomBytes), is_hex_digit);
  support::ByteVector bytes = is_hex ? decode_hex_prefix(section) : support::to_vector(section);
  decrypt_in_place(bytes, kEexecKey);
  // Hexadecimal text can decode to fewer than four bytes, hence the minimum.
  bytes.erase(bytes.begin(), bytes.begin() + std::min(kRandomBytes, bytes.size()));
  return bytes;
}

void decrypt_charstring(support::MutableBytes charstring) {
  decrypt_in_place(charstring, kCharstringKey);
}

}  // namespace pdf_font::font::type1
