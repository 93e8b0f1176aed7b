#include "base/support/latin_texts.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace support {
namespace {

// While their line is turned, digits among Latin letters stand for themselves plus this. It lies in
// a private use area, whose characters are written as Latin letters.
constexpr char32_t kAsLetter = 0x10FF00;

// Between Latin texts that are read one after the other from the right, while their line is turned.
// Unicode keeps it for letters from the right.
constexpr char32_t kBetweenTexts = 0x1EFFF;

bool is_sign_of_letter(char32_t c) { return c == '+' || c == '#' || c == '*'; }

bool ends_in_lone_latin_letter(std::string_view text) {
  if (text.empty() || !is_ascii_letter(text.back())) return false;
  text.remove_suffix(1);
  const auto pop = [&] { return text.empty() ? U' ' : pop_last_code_point(text); };
  char32_t before = pop();
  if (is_sign_of_letter(before)) return false;  // "*A*" has one on each side
  // "USB-C", "Q&A" and "Men’s" are longer words.
  if (is_hyphen(before) || before == U'&' || before == U'\'' || before == U'’') before = pop();
  return !is_letter_or_digit(before) || is_right_to_left(before);
}

// The letters and numbers that a line starts with, up to a letter that is written from the right or
// a bracket that does not close among them.
std::string_view leading_latin_text(std::string_view line) {
  constexpr int kMostOpenBrackets = 4;  // what follows one that stays open is looked at again
  size_t length = 0;
  int open_brackets = 0;
  bool has_letter = false;
  bool is_number = false;
  for (std::string_view rest = line; !rest.empty();) {
    const char32_t c = pop_code_point(rest);
    const UCharDirection direction = u_charDirection(static_cast<UChar32>(c));
    const Bracket bracket = bracket_type(c);
    if (is_right_to_left(c) || direction == U_ARABIC_NUMBER) break;
    if (bracket == Bracket::Opening && (!has_letter || ++open_brackets > kMostOpenBrackets)) break;
    if (bracket == Bracket::Closing && --open_brackets < 0) break;

    const bool is_letter = direction == U_LEFT_TO_RIGHT;
    has_letter |= is_letter;
    // With a sign such as "%" after it.
    is_number = is_ascii_digit(c) || (is_number && direction == U_EUROPEAN_NUMBER_TERMINATOR);
    if (open_brackets > 0) continue;
    if (is_letter || is_number || bracket == Bracket::Closing) length = line.size() - rest.size();
    if (length == 0) break;
  }
  return line.substr(0, length);
}

// The number of a list's entry, as in "Word .1", at the end of a line that starts there.
std::string_view entry_number(std::string_view line) {
  const std::string_view word = line.substr(trim_end(line).rfind(' ') + 1);
  const bool has_mark = word.find_first_of(".-:") == 0;
  return has_mark && word.find_first_not_of("0123456789. ", 1) == word.npos ? word : "";
}

// An ellipsis, or the dots that lead to a number.
constexpr std::string_view kDots[] = {"..", ". .", "…"};

bool ends_in_dots(std::string_view text) {
  text = trim_end(text);
  return std::ranges::any_of(kDots, [&](std::string_view dots) { return text.ends_with(dots); });
}

// The number of a page, as in "8 .... UML", at the start of a line that starts at its end.
std::string_view page_number(std::string_view line) {
  const std::string_view number = line.substr(0, line.find_first_not_of("0123456789 "));
  const std::string_view rest = line.substr(number.size());
  const auto is_next = [&](std::string_view dots) { return rest.starts_with(dots); };
  return std::ranges::any_of(kDots, is_next) ? number : "";
}

bool is_comma(char32_t c) { return c == U',' || c == U'،'; }

// Whether the comma between these parts of a line stands on the left of its text, as in "JS ,CSS".
// That in "R(x ,y)" and one after an ellipsis belong to a formula.
bool is_comma_from_right(std::string_view left, std::string_view right) {
  if (left.empty() || right.empty() || !is_whitespace(pop_last_code_point(left)) ||
      is_whitespace(pop_code_point(right))) {
    return false;
  }
  const char32_t second = right.empty() ? U' ' : pop_code_point(right);
  const bool precedes_single_sign =
      is_whitespace(second) || bracket_type(second) == Bracket::Closing;
  return !precedes_single_sign && !ends_in_dots(left);
}

// Up to a letter from the right.
bool starts_with_latin_word(std::string_view text) {
  while (!text.empty()) {
    const char32_t c = pop_code_point(text);
    if (is_left_to_right(c)) return true;
    if (is_right_to_left(c) || is_whitespace(c)) break;
  }
  return false;
}

// The brackets that a line starts with, such as "(a.aspx)" in "(a.aspx) Login", if they hold Latin
// text alone and a Latin word follows.
std::string_view leading_latin_brackets(std::string_view line) {
  std::string_view rest = line;
  const char32_t first = pop_code_point(rest);
  if (bracket_type(first) == Bracket::None) return "";
  bool has_letter = false;
  for (char32_t c = U'\0'; c != turned_bracket(first);) {
    if (rest.empty()) return "";
    c = pop_code_point(rest);
    if (c == first || is_right_to_left(c)) return "";
    has_letter |= is_left_to_right(c);
  }
  std::string_view next = trim_start(rest);
  const bool precedes_word =
      next.size() < rest.size() && !next.empty() && is_left_to_right(pop_code_point(next));
  return has_letter && precedes_word ? line.substr(0, line.size() - rest.size()) : "";
}

}  // namespace

bool is_stand_in(char32_t c) {
  return c == kAsLetter || c == kBetweenTexts || is_ascii_digit(c - kAsLetter);
}

bool has_stand_ins(std::string_view text) {
  while (!text.empty()) {
    if (is_stand_in(pop_code_point(text))) return true;
  }
  return false;
}

bool starts_with_stand_in(std::u16string_view text) {
  return text.starts_with(u"\U0010FF00") || text.starts_with(u"\U0001EFFF");
}

std::string without_stand_ins(std::string_view line) {
  std::string out;
  out.reserve(line.size());
  while (!line.empty()) {
    const char32_t c = pop_code_point(line);
    if (is_ascii_digit(c - kAsLetter)) {
      append_utf8(out, c - kAsLetter);
    } else if (!is_stand_in(c)) {
      append_utf8(out, c);
    }
  }
  return out;
}

std::string with_signs_of_letters(std::string_view line) {
  std::string out;
  for (auto start = line.begin();;) {
    const auto sign = std::find_if(start, line.end(), is_sign_of_letter);
    if (sign == line.end()) return out.append(start, sign);
    const auto end = std::find_if_not(sign, line.end(), is_sign_of_letter);
    std::string_view rest(end, line.end());
    const char32_t next = rest.empty() ? U' ' : pop_code_point(rest);
    const bool joins =
        is_ascii_digit(next) || (std::string_view(sign, end) == "+" && is_right_to_left(next));
    out.append(start, end);
    if (!joins && ends_in_lone_latin_letter({line.begin(), sign})) append_utf8(out, kAsLetter);
    start = end;
  }
}

std::string with_latin_texts_apart(std::string_view line) {
  std::string out;
  out.reserve(line.size());
  bool follows_latin_text = false;
  for (size_t place = 0, end_of_brackets = 0; place < line.size();) {
    const std::string_view left = line.substr(0, place);
    std::string_view right = line.substr(place);
    if (!follows_latin_text && place >= end_of_brackets) {
      end_of_brackets = place + leading_latin_brackets(right).size();
    }
    const char32_t c = pop_code_point(right);
    place = line.size() - right.size();
    const bool starts_text = is_comma(c) && is_comma_from_right(left, right) &&
                             (follows_latin_text || starts_with_latin_word(right));
    if (starts_text) append_utf8(out, kBetweenTexts);
    append_utf8(out, c);
    if (place == end_of_brackets) append_utf8(out, kBetweenTexts);
    if (starts_text || is_right_to_left(c)) follows_latin_text = false;
    if (is_left_to_right(c)) follows_latin_text = true;
  }
  return out;
}

std::string with_latin_text(std::string_view text_of_line, bool starts_on_right) {
  const std::string with_signs = with_signs_of_letters(text_of_line);
  std::string_view line = with_signs;
  const std::string_view number = starts_on_right ? entry_number(line) : "";
  line.remove_suffix(number.size());
  std::string out(starts_on_right ? page_number(line) : "");
  line.remove_prefix(out.size());
  while (!line.empty()) {
    std::string_view text = leading_latin_text(line);
    line.remove_prefix(text.size());
    if (right_to_left_surplus(text) == 0) {
      out += text;
    } else {
      while (!text.empty()) {
        const char32_t c = pop_code_point(text);
        append_utf8(out, is_ascii_digit(c) ? kAsLetter + c : c);
      }
      append_utf8(out, kAsLetter);  // keeps a bracket or a sign at the end in its place
    }
    if (!line.empty()) append_utf8(out, pop_code_point(line));
  }
  return out.append(number);
}

}  // namespace support
