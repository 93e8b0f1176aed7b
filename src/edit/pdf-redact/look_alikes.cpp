#include "edit/pdf-redact/look_alikes.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/support/utf.h"

namespace pdf_redact::search_redact {
namespace {

// Many fonts show each digit of these kinds as another.
constexpr char32_t kZeros[] = {U'0', U'\u0660', U'\u06F0'};

// The Arabic letter and the Persian one, two ways to store "ه", or the percent signs. "ي" and "ى"
// are no pair: at the end of a word Arabic tells them apart.
constexpr std::u32string_view kPairs[] = {U"\u0643\u06A9", U"\u064A\u06CC", U"\u0649\u06CC",
                                          U"\u0647\u06BE", U"\u0647\u06D5", U"%\u066A"};

// Nothing if it is no digit.
std::optional<char32_t> digit_value(char32_t c) {
  for (const char32_t zero : kZeros) {
    if (c >= zero && c < zero + 10) return c - zero;
  }
  return std::nullopt;
}

}  // namespace

std::u32string look_alikes(char32_t c) {
  std::u32string all{c};
  const auto add = [&](char32_t other) {
    if (other != c) all += other;
  };
  if (c >= U'0' && c <= U'9') {
    for (const char32_t zero : kZeros) add(zero + (c - U'0'));
  }
  for (const std::u32string_view pair : kPairs) {
    if (pair.find(c) != pair.npos) std::ranges::for_each(pair, add);
  }
  return all;
}

bool look_alike(std::u32string_view a, std::u32string_view b) {
  return std::ranges::equal(a, b, [](char32_t first, char32_t second) {
    return first == second || look_alikes(first).find(second) != std::u32string::npos;
  });
}

std::optional<char32_t> look_alike_of_both(char32_t first, char32_t second) {
  constexpr char32_t kHeh = 0x647;
  constexpr char32_t kHamzaAbove = 0x654;
  constexpr char32_t kHehWithHamza = 0x6C0;
  const bool is_pair = std::minmax({first, second}) == std::pair(kHeh, kHamzaAbove);
  return is_pair ? std::optional(kHehWithHamza) : std::nullopt;
}

std::string with_hamzas_apart(std::string text) {
  constexpr std::string_view kHehWithHamza = "\u06C0";
  constexpr std::string_view kHehAndHamza = "\u0647\u0654";
  for (size_t i = 0; (i = text.find(kHehWithHamza, i)) != text.npos; i += kHehAndHamza.size()) {
    text.replace(i, kHehWithHamza.size(), kHehAndHamza);
  }
  return text;
}

bool is_arabic_or_persian_digit(char32_t c) { return c > U'9' && digit_value(c); }

std::string with_digits(std::string_view text, char32_t zero) {
  std::u32string characters = support::to_utf32(text);
  for (char32_t& c : characters) {
    if (const auto value = digit_value(c)) c = zero + *value;
  }
  return support::to_utf8(characters);
}

}  // namespace pdf_redact::search_redact
