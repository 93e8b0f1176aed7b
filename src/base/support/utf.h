// UTF-8 and UTF-16. Text is UTF-8 in a std::string throughout the project.
#pragma once

#include <string>
#include <string_view>

#include "base/support/bytes.h"

namespace support {

inline constexpr char32_t kReplacementCharacter = 0xFFFD;

constexpr bool is_high_surrogate(char32_t c) { return c >= 0xD800 && c <= 0xDBFF; }
constexpr bool is_low_surrogate(char32_t c) { return c >= 0xDC00 && c <= 0xDFFF; }
constexpr bool is_scalar_value(char32_t c) { return c < 0xD800 || (c > 0xDFFF && c <= 0x10FFFF); }

// What is no scalar value is written as U+FFFD.
void append_utf8(std::string& out, char32_t c);
std::string to_utf8(char32_t c);
std::string to_utf8(std::u32string_view text);

// Removes the first character from `text`, which is not empty. An ill-formed sequence is U+FFFD.
char32_t pop_code_point(std::string_view& text);
// The same from the end.
char32_t pop_last_code_point(std::string_view& text);
std::u32string to_utf32(std::string_view text);

// For valid UTF-8: the number of characters, and the text's first `count` of them.
size_t count_code_points(std::string_view text);
std::string_view first_code_points(std::string_view text, size_t count);

bool is_valid_utf8(std::string_view text);
// Replaces each ill-formed sequence by U+FFFD.
std::string utf8_lossy(std::string_view text);
std::string latin1_to_utf8(Bytes bytes);

// An unpaired surrogate becomes U+FFFD.
std::string utf16_to_utf8(std::u16string_view units);
bool is_valid_utf16(std::u16string_view units);
std::u16string to_utf16(std::string_view text);

// Code units from and to bytes. An odd last byte is dropped; no byte-order mark is read or written.
std::u16string utf16be_units(Bytes bytes);
ByteVector to_utf16be(std::string_view text);

}  // namespace support
