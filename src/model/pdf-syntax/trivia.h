// The three classes of bytes in PDF syntax (ISO 32000-2, 7.2.3).
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace pdf_syntax {

// Delimiters are parted further: nothing in an array or dictionary starts with an EndDelimiter.
enum class ByteClass : uint8_t { Regular, WhiteSpace, Delimiter, EndDelimiter };

inline constexpr std::array<ByteClass, 256> kByteClasses = [] {
  std::array<ByteClass, 256> classes{};
  for (const uint8_t c : std::string_view("\0\t\n\f\r ", 6)) classes[c] = ByteClass::WhiteSpace;
  for (const uint8_t c : std::string_view("(<[/%")) classes[c] = ByteClass::Delimiter;
  for (const uint8_t c : std::string_view(")>]{}")) classes[c] = ByteClass::EndDelimiter;
  return classes;
}();

constexpr bool is_regular(uint8_t c) { return kByteClasses[c] == ByteClass::Regular; }
constexpr bool is_white_space(uint8_t c) { return kByteClasses[c] == ByteClass::WhiteSpace; }
constexpr bool is_end_delimiter(uint8_t c) { return kByteClasses[c] == ByteClass::EndDelimiter; }
constexpr bool is_end_of_line(uint8_t c) { return c == '\n' || c == '\r'; }

// Whether a number can begin with this byte.
constexpr bool is_number_start(uint8_t c) {
  return (c >= '0' && c <= '9') || c == '-' || c == '+' || c == '.';
}

}  // namespace pdf_syntax
