#include "base/support/words.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "base/support/ascii.h"
#include "base/support/latin_texts.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace support {
namespace {

// Chinese and Japanese characters fill their cells unevenly, and are often set apart a little.
bool is_cjk(char32_t c) {
  return (c >= 0x3000 && c < 0x3100) || (c >= 0x3400 && c < 0xA000) ||
         (c >= 0xF900 && c < 0xFB00) || (c >= 0xFF00 && c < 0xFFF0) ||
         (c >= 0x20000 && c < 0x40000);
}

constexpr bool is_ascii_control(char32_t c) { return c < 0x20 || c == 0x7F; }

// Names in program code have "_" between their words.
bool is_in_word(char32_t c) { return is_alphabetic(c) || is_mark(c) || c == '_'; }

// The mark that an accent with a width of its own stands for, or 0. ASCII's ^ and ~ are none: they
// are operators.
char32_t mark_of_accent(char32_t c) {
  switch (c) {
    case U'`': return 0x300;
    case U'´': return 0x301;
    case U'ˆ': return 0x302;
    case U'˜': return 0x303;
    case U'¯': return 0x304;
    case U'˘': return 0x306;
    case U'˙': return 0x307;
    case U'¨': return 0x308;
    case U'˚': return 0x30A;
    case U'˝': return 0x30B;
    case U'ˇ': return 0x30C;
    case U'¸': return 0x327;
    case U'˛': return 0x328;
    default: return 0;
  }
}

constexpr size_t kLongestLetter = 12;  // there can be any number of marks on it

// Whether the letter has that hamza or madda.
bool has_hamza(std::string_view letter, std::string_view hamza) {
  constexpr std::string_view kHamzas[] = {"\u0653", "\u0654", "\u0655"};
  return std::ranges::count(kHamzas, hamza) != 0 && letter.size() <= kLongestLetter &&
         contains(decompose_compatibly(letter), hamza);
}

// What stands before the hyphen that ends a line, if one does.
std::string_view start_of_hyphenated(std::string_view line) {
  line = trim_end(line);
  return !line.empty() && is_hyphen(pop_last_code_point(line)) ? line : std::string_view();
}

// Whether the last word is a web address.
bool ends_in_web_address(std::string_view text) {
  constexpr size_t kEnoughBytes = 500;  // a word that goes on from line to line can be very long
  text.remove_prefix(text.size() - std::min(text.size(), kEnoughBytes));
  std::string_view word;
  for (std::string_view rest = text; !rest.empty() && !is_whitespace(pop_last_code_point(rest));) {
    word = text.substr(rest.size());
  }
  return contains(word, "://") || contains(word, "www.");
}

// Not inline, so that other text pays for the check alone.
[[gnu::noinline]] std::string without_control_characters(const std::string& text) {
  if (text.find_first_not_of('\t') == text.npos) return text;
  std::u32string characters = to_utf32(text);
  for (char32_t& c : characters) {
    if (c == 0 || c == 0xFFFE || c == 0xFFFF || is_stand_in(c)) c = kReplacementCharacter;
    if (is_ascii_control(c)) c = U' ';
  }
  return std::ranges::all_of(characters, is_whitespace) ? " " : to_utf8(characters);
}

}  // namespace

void replace_control_characters(std::string& text) {
  // U+1EFFF, U+FFFE and U+FFFF hold the first of these bytes, and what lies from U+100000 on starts
  // with the second. Hardly any text has one.
  const auto may_change = [](char byte) {
    return is_ascii_control(static_cast<uint8_t>(byte)) || byte == '\xBF' || byte == '\xF4';
  };
  if (std::ranges::any_of(text, may_change)) text = without_control_characters(text);
}

bool is_word_gap(double gap_in_em, std::string_view before, std::string_view after, PenMove move) {
  // Many producers ask for just 0.15, which is rounded on its way.
  constexpr double kWordGap = 0.1499;
  constexpr double kCjkWordGap = 0.3;
  // Between letters that are set tightly, a number counts from where they would meet. A smaller one
  // only takes the tight spacing back, as some producers do between all letters.
  if (move.is_adjusted && gap_in_em > kLeastWordGap) gap_in_em -= std::fmin(move.spacing, 0);
  if (!(gap_in_em > kWordGap)) return false;
  return gap_in_em > kCjkWordGap || before.empty() || after.empty() ||
         !is_cjk(pop_last_code_point(before)) || !is_cjk(pop_code_point(after));
}

bool is_letter_spacing(double gap_in_em, double spacing, std::string_view before,
                       std::string_view after) {
  if (!(spacing > 0) || is_word_gap(gap_in_em - spacing, before, after)) return false;
  if (before.empty() || after.empty()) return false;
  const char32_t a = pop_last_code_point(before);
  const char32_t b = pop_code_point(after);
  return is_alphabetic(a) ? is_alphabetic(b) || b == '.' || b == ','
                          : is_numeric(a) && is_numeric(b);
}

bool is_number_spacing(double gap_in_em, double spacing, std::string_view before,
                       std::string_view after) {
  constexpr std::u32string_view kSigns = U".,:/-";
  // Nothing else may part a number from its signs.
  if (!(gap_in_em < spacing + kLeastWordGap) || before.empty() || after.empty()) return false;
  const char32_t a = pop_last_code_point(before);
  const char32_t b = pop_code_point(after);
  return is_numeric(a) ? kSigns.find(b) != kSigns.npos && after.empty()
                       : kSigns.find(a) != kSigns.npos && is_numeric(b);
}

bool has_space_between(std::string_view before, std::string_view after) {
  return (!before.empty() && !is_visible_ascii(before.back()) &&
          is_whitespace(pop_last_code_point(before))) ||
         (!after.empty() && !is_visible_ascii(after.front()) &&
          is_whitespace(pop_code_point(after)));
}

bool meet(double gap_in_em, std::string_view before, std::string_view after) {
  const bool are_digits = !before.empty() && !after.empty() &&
                          is_numeric(pop_last_code_point(before)) &&
                          is_numeric(pop_code_point(after));
  return std::abs(gap_in_em) < (are_digits ? 0.04 : 0.02);
}

bool is_accent(std::string_view text) {
  return !text.empty() && mark_of_accent(pop_code_point(text)) != 0 && text.empty();
}

std::optional<std::string> accented_letter(std::string_view first, std::string_view second) {
  if (has_hamza(first, second)) return std::string(first);
  if (has_hamza(second, first)) return std::string(second);
  if (is_accent(first) == is_accent(second)) return std::nullopt;
  if (is_accent(first)) std::swap(first, second);
  if (first.empty()) return std::nullopt;
  char32_t letter = pop_code_point(first);
  if (!first.empty()) return std::nullopt;
  // An accent takes the place of the dot.
  if (letter == U'ı') letter = U'i';
  if (letter == U'ȷ') letter = U'j';
  const auto both = compose(letter, mark_of_accent(pop_code_point(second)));
  return both ? std::optional(to_utf8(*both)) : std::nullopt;
}

std::string with_hamzas_once(std::string_view line) {
  const auto letter_at_start = [](std::string_view text) {
    std::string_view rest = text;
    while (!rest.empty() && text.size() - rest.size() < kLongestLetter) {
      if (!is_mark(pop_code_point(rest))) return text.substr(0, text.size() - rest.size());
    }
    return std::string_view();
  };
  std::string once;
  while (!line.empty()) {
    std::string_view character = line;
    pop_code_point(line);
    character.remove_suffix(line.size());
    if (!has_hamza(letter_at_start(line), character)) once += character;
  }
  return once;
}

bool lie_over_each_other(double width, double gap, double next_width) {
  constexpr double kMinShare = 0.7;  // of the narrower one
  const double shared = std::min(0.0, gap + next_width) - std::max(-width, gap);
  return shared >= kMinShare * std::min(width, next_width);
}

bool is_invisible(std::string_view text) {
  if (text.empty() || is_visible_ascii(text.front())) return false;
  const char32_t c = pop_code_point(text);
  return is_ignorable(c) && !is_hyphen(c);
}

std::string with_plain_hyphens(std::string_view text) {
  std::u32string characters = to_utf32(text);
  std::ranges::replace_if(characters, is_hyphen, U'-');
  return to_utf8(characters);
}

std::string to_letters_and_soft_hyphens(std::string_view text) {
  constexpr std::string_view kHyphen = "\u00AD";
  std::string out;
  for (std::string_view rest = text; !rest.empty();) {
    const size_t end = std::min(rest.find(kHyphen), rest.size());
    const std::string letters = to_plain_letters(rest.substr(0, end));
    if (!letters.empty() && !is_invisible(letters)) {
      if (!out.empty()) out += kHyphen;
      out += letters;
    }
    rest.remove_prefix(std::min(end + kHyphen.size(), rest.size()));
  }
  return out.empty() ? with_plain_hyphens(to_plain_letters(text)) : out;
}

std::optional<std::string_view> before_hyphen(std::string_view line, std::string_view next_line) {
  // First, as a page can have any number of blank lines, and each would be trimmed with all before.
  if (next_line.empty() || !is_alphabetic(pop_code_point(next_line))) return {};
  const std::string_view start = start_of_hyphenated(line);
  std::string_view rest = start;
  return !rest.empty() && is_in_word(pop_last_code_point(rest)) ? std::optional(start)
                                                                : std::nullopt;
}

bool is_number_broken(std::string_view line, std::string_view next_line) {
  const char32_t next = next_line.empty() ? U' ' : pop_code_point(next_line);
  std::string_view start = is_alphanumeric(next) ? start_of_hyphenated(line) : std::string_view();
  if (start.empty()) return false;
  const char32_t last = pop_last_code_point(start);
  return is_numeric(last) || (is_in_word(last) && is_numeric(next));
}

std::optional<std::string_view> start_of_broken_word(std::string_view line,
                                                     std::string_view next_line) {
  // Keeps "co-" and "e-" from being joined.
  constexpr size_t kMinLetters = 3;
  constexpr size_t kEnoughBytes = 12;
  const auto start = before_hyphen(line, next_line);
  if (!start) return std::nullopt;
  // The others tell whoever reads the text that they are hyphens, or may be the sign of a formula.
  std::string_view hyphen = line.substr(start->size());
  const char32_t c = pop_code_point(hyphen);
  if (c != '-' && c != kSoftHyphen) return std::nullopt;

  const size_t length = std::min(start->size(), kEnoughBytes);
  const std::string end = to_plain_letters(start->substr(start->size() - length));
  size_t letters = 0;
  for (std::string_view rest = end; !rest.empty() && is_alphabetic(pop_last_code_point(rest));) {
    ++letters;
  }
  const std::u32string next =
      to_utf32(to_plain_letters(first_code_points(next_line, kMinLetters))).substr(0, kMinLetters);
  const bool is_broken = letters >= kMinLetters && next.size() == kMinLetters &&
                         std::ranges::all_of(next, is_lowercase);
  if (!is_broken) return std::nullopt;
  return c == '-' && ends_in_web_address(*start) ? line.substr(0, start->size() + 1) : *start;
}

}  // namespace support
