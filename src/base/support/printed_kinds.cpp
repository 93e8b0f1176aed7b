#include "base/support/printed_kinds.h"

#include <unicode/uscript.h>

#include <algorithm>
#include <initializer_list>
#include <span>

#include "base/support/ascii.h"
#include "base/support/unicode.h"

namespace support {
namespace {

// In each row the one that people type comes first.
constexpr std::u32string_view kKindsOfSigns[] = {
    U"'\u2019\u2018\u02BC\u05F3",                    // ’ ‘ ʼ and the Hebrew geresh
    U"\"\u201C\u201D\u201E\u00AB\u00BB\u05F4",       // “ ” „ « » and the Hebrew gershayim
    U"-\u00AD\u2010\u2011\u2212\u2013\u2014\u05BE",  // hyphens, dashes and the Hebrew maqaf
    U"~\u301C",
    U"\u00B7\u2022\u2027\u30FB\u318D",  // · for bullets and the points of Japanese and Korean
    U"\u03BC\u00B5",                    // the letter μ for the micro sign
    U".\u066B",                         // the Arabic decimal signs
    U",\u066C"};

// The Arabic letter and the Persian one, or two ways to store "ه". "ي" and "ى" are no kinds of each
// other: at the end of a word Arabic tells them apart.
constexpr std::u32string_view kKindsOfLetters[] = {U"\u0643\u06A9", U"\u064A\u06CC",
                                                   U"\u0649\u06CC", U"\u0647\u06BE",
                                                   U"\u0647\u06D5", U"%\u066A"};

// Many fonts show each digit of these kinds as another.
constexpr char32_t kOtherZeros[] = {U'\u0660', U'\u06F0'};

// From an ASCII character to its form that fills the cell of an ideograph.
constexpr char32_t kToFullWidth = U'\uFF01' - U'!';

bool is_full_width(char32_t c) { return c >= U'\uFF01' && c <= U'\uFF5E'; }

bool is_of_any_script(char32_t c, std::initializer_list<UScriptCode> scripts) {
  return std::ranges::any_of(scripts, [&](UScriptCode script) {
    return uscript_hasScript(static_cast<UChar32>(c), script) != 0;
  });
}

bool is_east_asian(char32_t c) {
  return is_alphabetic(c) && is_of_any_script(c, {USCRIPT_HAN, USCRIPT_HIRAGANA, USCRIPT_KATAKANA,
                                                  USCRIPT_HANGUL, USCRIPT_BOPOMOFO});
}

bool is_latin(char32_t c) { return is_ascii_digit(c) || is_of_any_script(c, {USCRIPT_LATIN}); }

}  // namespace

std::u32string printed_kinds(char32_t typed, Kinds kinds) {
  std::u32string all{typed};
  const auto add = [&](char32_t kind) {
    if (all.find(kind) == all.npos) all += kind;
  };
  const auto add_rows_of = [&](std::span<const std::u32string_view> rows, char32_t c) {
    for (const std::u32string_view row : rows) {
      if (row.find(c) != row.npos) std::ranges::for_each(row, add);
    }
  };
  if (kinds == Kinds::Signs) {
    add_rows_of(kKindsOfSigns, typed);
    return all;
  }
  const char32_t c = is_full_width(typed) ? typed - kToFullWidth : typed;
  add(c);
  add_rows_of(kKindsOfSigns, c);
  add_rows_of(kKindsOfLetters, c);
  if (is_ascii_digit(c)) {
    for (const char32_t zero : kOtherZeros) add(zero + (c - U'0'));
  }
  for (const char32_t kind : std::u32string(all)) {
    if (kind > U' ' && kind < 0x7F) add(kind + kToFullWidth);
  }
  return all;
}

std::vector<std::u32string> printed_kinds_of_term(std::u32string_view term, Kinds kinds) {
  const bool is_literal = std::ranges::none_of(term, is_letter_or_digit);
  std::vector<std::u32string> found;
  found.reserve(term.size());
  for (const char32_t c : term) {
    found.push_back(is_literal ? std::u32string(1, c) : printed_kinds(c, kinds));
  }
  return found;
}

bool is_arabic_or_persian_digit(char32_t c) {
  return std::ranges::any_of(kOtherZeros,
                             [&](char32_t zero) { return c >= zero && c < zero + 10; });
}

bool are_set_apart(char32_t before, char32_t after) {
  return (is_east_asian(before) && is_latin(after)) || (is_latin(before) && is_east_asian(after));
}

std::optional<char> narrow_sign(char32_t c) {
  if (!is_full_width(c) || is_letter_or_digit(c)) return std::nullopt;
  return static_cast<char>(c - kToFullWidth);
}

bool is_vowel_point(char32_t c) {
  const bool is_hamza = c >= 0x653 && c <= 0x655;  // or a madda
  return c < 0x700 && is_point(c) && !is_hamza;
}

char32_t typed_sign(char32_t printed) {
  for (const std::u32string_view kinds : kKindsOfSigns) {
    if (kinds.find(printed) != kinds.npos) return kinds.front();
  }
  return printed;
}

}  // namespace support
