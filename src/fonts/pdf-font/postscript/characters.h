// The three classes of bytes in PostScript text.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace pdf_font::postscript {

enum class CharacterClass : uint8_t { Regular, WhiteSpace, Delimiter };

inline constexpr std::string_view kWhiteSpace{"\0\t\n\f\r ", 6};

inline constexpr auto kCharacterClasses = [] {
  std::array<CharacterClass, 256> classes{};
  for (const uint8_t c : kWhiteSpace) classes[c] = CharacterClass::WhiteSpace;
  for (const uint8_t c : std::string_view("()<>[]{}/%")) classes[c] = CharacterClass::Delimiter;
  return classes;
}();

constexpr bool is_regular(uint8_t c) { return kCharacterClasses[c] == CharacterClass::Regular; }
constexpr bool is_white_space(uint8_t c) {
  return kCharacterClasses[c] == CharacterClass::WhiteSpace;
}
constexpr bool is_line_end(uint8_t c) { return c == '\r' || c == '\n'; }

// Removes the first `count` bytes from `text` and returns them.
constexpr std::string_view take(std::string_view& text, size_t count) {
  const std::string_view taken = text.substr(0, count);
  text.remove_prefix(taken.size());
  return taken;
}

// The number of bytes from the start of `text` that pass `test`.
template <typename Test>
constexpr size_t count_leading(std::string_view text, Test test) {
  size_t count = 0;
  while (count < text.size() && test(static_cast<uint8_t>(text[count]))) ++count;
  return count;
}

constexpr void skip_white_space_and_comments(std::string_view& text) {
  while (true) {
    take(text, count_leading(text, is_white_space));
    if (!text.starts_with('%')) return;
    take(text, count_leading(text, [](uint8_t c) { return !is_line_end(c); }));
  }
}

}  // namespace pdf_font::postscript
