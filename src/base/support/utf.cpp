/*
 * Converts text between UTF-8, UTF-16, UTF-32 and Latin-1, and checks and counts it. Decoding
 * rests on two helpers that take one character, or one broken piece, off the front of a view and
 * shrink it, so callers loop until the view is empty. Encoding to UTF-8 runs through append_utf8.
 * No state is kept between calls.
 */
#include "base/support/utf.h"

#include <algorithm>

namespace support {
namespace {

constexpr bool is_continuation(char byte) { return (byte & 0xC0) == 0x80; }

// Consumes one character, or the longest prefix of one (Unicode 15, table 3-7).
std::optional<char32_t> pop_utf8(std::string_view& text) {
  const auto lead = static_cast<uint8_t>(text.front());
  text.remove_prefix(1);
  if (lead < 0x80) return lead;
  // 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 could only start overlong forms, and
  // from 0xF5 on the value would pass U+10FFFF. Just this one byte is consumed.
  if (lead < 0xC2 || lead > 0xF4) return std::nullopt;

  int missing = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
  char32_t value = lead & (0x3F >> missing);
  // The second byte alone can have a narrower range: after 0xE0 and 0xF0 it rules out overlong
  // forms, after 0xED surrogates, after 0xF4 values above U+10FFFF. The loop then widens it again.
  uint8_t low = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
  uint8_t high = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
  for (; missing > 0; --missing, low = 0x80, high = 0xBF) {
    if (text.empty()) return std::nullopt;
    const auto byte = static_cast<uint8_t>(text.front());
    // The byte that does not fit stays in the text and starts the next character: E2 82 41 gives
    // one failure, then "A".
    if (byte < low || byte > high) return std::nullopt;
    value = value << 6 | (byte & 0x3F);
    text.remove_prefix(1);
  }
  return value;
}

// An unpaired surrogate is returned as it is.
char32_t pop_utf16(std::u16string_view& units) {
  const char32_t first = units.front();
  units.remove_prefix(1);
  if (!is_high_surrogate(first) || units.empty() || !is_low_surrogate(units.front())) return first;
  const char32_t second = units.front();
  units.remove_prefix(1);
  // D83D DE00 gives 0x10000 + 0xF400 + 0x200 = U+1F600.
  return 0x10000 + ((first - 0xD800) << 10) + (second - 0xDC00);
}

}  // namespace

void append_utf8(std::string& out, char32_t c) {
  if (c < 0x80) return out.push_back(static_cast<char>(c));
  if (!is_scalar_value(c)) c = kReplacementCharacter;
  constexpr uint8_t kLead[] = {0, 0xC0, 0xE0, 0xF0};
  int following = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
  // U+20AC has two bytes following: 0xE0 | 0x2 gives E2, then come 82 and AC.
  out.push_back(static_cast<char>(kLead[following] | c >> (6 * following)));
  while (following-- > 0) out.push_back(static_cast<char>(0x80 | (c >> (6 * following) & 0x3F)));
}

std::string to_utf8(char32_t c) { return to_utf8(std::u32string_view(&c, 1)); }

std::string to_utf8(std::u32string_view text) {
  std::string out;
  for (const char32_t c : text) append_utf8(out, c);
  return out;
}

char32_t pop_code_point(std::string_view& text) {
  return pop_utf8(text).value_or(kReplacementCharacter);
}

char32_t pop_last_code_point(std::string_view& text) {
  size_t start = text.size() - 1;
  while (start > 0 && is_continuation(text[start])) --start;
  std::string_view last = text.substr(start);
  text = text.substr(0, start);
  const char32_t c = pop_code_point(last);
  // The character must reach to the end of the tail. If bytes are left over, the whole tail counts
  // as one U+FFFD.
  return last.empty() ? c : kReplacementCharacter;
}

std::u32string to_utf32(std::string_view text) {
  std::u32string out;
  while (!text.empty()) out.push_back(pop_code_point(text));
  return out;
}

size_t count_code_points(std::string_view text) {
  return text.size() - std::ranges::count_if(text, is_continuation);
}

std::string_view first_code_points(std::string_view text, size_t count) {
  for (size_t i = 0; i < text.size(); ++i) {
    // The count falls only where a character starts, and the cut comes before the first one too
    // many: "aéb" with a count of 2 stops at byte 3.
    if (!is_continuation(text[i]) && count-- == 0) return text.substr(0, i);
  }
  return text;
}

bool is_valid_utf8(std::string_view text) {
  while (!text.empty()) {
    if (!pop_utf8(text)) return false;
  }
  return true;
}

std::string utf8_lossy(std::string_view text) {
  std::string out;
  out.reserve(text.size());
  while (!text.empty()) append_utf8(out, pop_code_point(text));
  return out;
}

std::string latin1_to_utf8(Bytes bytes) {
  std::string out;
  for (const uint8_t byte : bytes) append_utf8(out, byte);
  return out;
}

std::string utf16_to_utf8(std::u16string_view units) {
  std::string out;
  while (!units.empty()) append_utf8(out, pop_utf16(units));
  return out;
}

bool is_valid_utf16(std::u16string_view units) {
  while (!units.empty()) {
    // A pair gives at least 0x10000, so a surrogate that comes back was unpaired.
    if (!is_scalar_value(pop_utf16(units))) return false;
  }
  return true;
}

std::u16string to_utf16(std::string_view text) {
  std::u16string units;
  while (!text.empty()) {
    const char32_t c = pop_code_point(text);
    if (c < 0x10000) {
      units.push_back(static_cast<char16_t>(c));
    } else {
      units.push_back(static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10)));
      // 0x10000 has no bits among the lower ten, so it need not be subtracted here.
      units.push_back(static_cast<char16_t>(0xDC00 + (c & 0x3FF)));
    }
  }
  return units;
}

std::u16string utf16be_units(Bytes bytes) {
  std::u16string units(bytes.size() / 2, u'\0');
  for (size_t i = 0; i < units.size(); ++i) units[i] = load_big_endian<uint16_t>(&bytes[2 * i]);
  return units;
}

ByteVector to_utf16be(std::string_view text) {
  ByteVector bytes;
  for (const char16_t unit : to_utf16(text)) append_big_endian<uint16_t>(bytes, unit);
  return bytes;
}

}  // namespace support
