#include "edit/pdf-manip/text_edit/kept_kinds.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <span>
#include <vector>

#include "base/support/ascii.h"
#include "base/support/printed_kinds.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_manip::text_edit {
namespace {

// A run of letters and digits, with the signs of numbers.
using Run = std::span<char32_t>;

// What takes another kind beside digits. "ه" does not: two of its kinds are two letters in Kurdish.
constexpr std::u32string_view kLettersAndPercents = U"كکيیى%٪";
constexpr std::u32string_view kSeparators = U".٫,٬";  // between digits

bool is_one_of(char32_t c, std::u32string_view set) { return set.find(c) != set.npos; }

bool is_arabic(char32_t c) { return c >= 0x600 && c < 0x700; }

bool is_digit_with_kinds(char32_t c) {
  return support::is_ascii_digit(c) || support::is_arabic_or_persian_digit(c);
}

char32_t zero_of(char32_t digit) { return digit - *support::digit_value(digit); }

bool are_same_but_for_kind(char32_t a, char32_t b) {
  if (is_digit_with_kinds(a) && is_digit_with_kinds(b)) return a - zero_of(a) == b - zero_of(b);
  return a == b || is_one_of(b, support::printed_kinds(a, support::Kinds::All));
}

std::vector<Run> runs_of(std::u32string& text) {
  const auto is_in_word = [&](size_t i) {
    if (is_one_of(text[i], kSeparators)) {
      return i > 0 && i + 1 < text.size() && is_digit_with_kinds(text[i - 1]) &&
             is_digit_with_kinds(text[i + 1]);
    }
    return support::is_alphanumeric(text[i]) || is_one_of(text[i], kLettersAndPercents);
  };
  std::vector<Run> words;
  for (size_t i = 0; i < text.size(); ++i) {
    const size_t start = i;
    while (i < text.size() && is_in_word(i)) ++i;
    if (i > start) words.push_back(Run(text).subspan(start, i - start));
  }
  return words;
}

// Takes the old word if it is the same one.
bool keep_word(Run old, Run word) {
  if (!std::ranges::equal(old, word, are_same_but_for_kind)) return false;
  std::ranges::copy(old, word.begin());
  return true;
}

// Does so at both ends of a text, and leaves the words that differ and what lies between them.
void keep_words(std::span<const Run>& old_words, std::span<const Run>& words) {
  const auto are_left = [&] { return !old_words.empty() && !words.empty(); };
  while (are_left() && keep_word(old_words.front(), words.front())) {
    old_words = old_words.subspan(1);
    words = words.subspan(1);
  }
  while (are_left() && keep_word(old_words.back(), words.back())) {
    old_words = old_words.first(old_words.size() - 1);
    words = words.first(words.size() - 1);
  }
}

bool has_latin_letters(std::span<const Run> words) {
  return std::ranges::any_of(words | std::views::join, support::is_left_to_right);
}

// The zero of their digits if these are all of one kind.
std::optional<char32_t> common_zero(std::span<const Run> words) {
  std::optional<char32_t> zero;
  for (const char32_t c : words | std::views::join) {
    if (!is_digit_with_kinds(c)) continue;
    if (zero && *zero != zero_of(c)) return std::nullopt;
    zero = zero_of(c);
  }
  return zero;
}

// Each of the other characters with kinds that the words have.
std::u32string shown_kinds(std::span<const Run> words) {
  std::u32string shown;
  for (const char32_t c : words | std::views::join) {
    const bool has_kind = is_one_of(c, kLettersAndPercents) || is_one_of(c, kSeparators);
    if (has_kind && !is_one_of(c, shown)) shown += c;
  }
  return shown;
}

char32_t in_shown_kind(char32_t typed, bool ends_word, std::u32string_view shown) {
  if (is_one_of(typed, shown)) return typed;
  for (const char32_t kind : support::printed_kinds(typed, support::Kinds::All)) {
    // Arabic has "ى" at the end of words alone.
    if (is_one_of(kind, shown) && (kind != U'ى' || ends_word)) return kind;
  }
  return typed;
}

}  // namespace

std::string with_kinds_of(std::string_view old_text, std::string_view replacement) {
  std::u32string old = support::to_utf32(support::single_spaced(old_text));
  std::u32string text = support::to_utf32(replacement);
  const bool has_arabic =
      std::ranges::any_of(old, is_arabic) || std::ranges::any_of(text, is_arabic);
  if (!has_arabic || std::ranges::equal(old, support::to_utf32(support::single_spaced(replacement)),
                                        are_same_but_for_kind)) {
    return std::string(replacement);
  }

  const std::vector<Run> all_old_words = runs_of(old);
  const std::vector<Run> all_words = runs_of(text);
  std::span<const Run> old_words = all_old_words;
  std::span<const Run> words = all_words;
  keep_words(old_words, words);
  // "Windows 10" keeps its digits in the place of "ویندوز ۱۰".
  if (has_latin_letters(words) != has_latin_letters(old_words)) return std::string(replacement);
  if (has_latin_letters(words)) return support::to_utf8(text);

  auto zero = common_zero(old_words);
  if (!zero) zero = common_zero(all_old_words);
  const std::u32string shown = shown_kinds(all_old_words);
  for (const Run word : words) {
    for (char32_t& c : word) {
      if (is_digit_with_kinds(c)) {
        if (zero) c = *zero + (c - zero_of(c));
      } else {
        c = in_shown_kind(c, &c == &word.back(), shown);
      }
    }
  }
  return support::to_utf8(text);
}

}  // namespace pdf_manip::text_edit
