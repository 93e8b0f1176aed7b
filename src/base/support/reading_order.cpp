#include "base/support/reading_order.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <iterator>
#include <new>

#include "base/support/ascii.h"
#include "base/support/checked.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"

namespace support {
namespace {

int32_t bracket_type(char32_t c) {
  return u_getIntPropertyValue(static_cast<UChar32>(c), UCHAR_BIDI_PAIRED_BRACKET_TYPE);
}

// For a reordering, which holds each character against the opening brackets before it.
void spend_on_pairing_brackets(std::string_view text) {
  uint64_t passed = 0;
  for (uint64_t before = 0; !text.empty();) {
    if (bracket_type(pop_code_point(text)) == U_BPT_OPEN) ++before;
    passed += before;
  }
  spend_work(passed / 2);
}

// A line in which ICU has worked out the direction of each character.
class DirectedLine {
 public:
  DirectedLine(std::string_view line, bool starts_on_right,
               UBiDiReorderingMode mode = UBIDI_REORDER_DEFAULT)
      : text_(to_utf16(line)) {
    // Reported before it is done, as ICU cannot be stopped.
    constexpr uint64_t kWorkPerUnit = 10;  // of UTF-8 and of UTF-16
    spend_work(kWorkPerUnit * (line.size() + text_.size()));
    const auto length = checked_cast<int32_t>(text_.size());
    if (!length) throw std::bad_alloc();
    bidi_.adoptInstead(ubidi_openSized(*length, 0, &status_));
    ubidi_setReorderingMode(bidi_.getAlias(), mode);
    ubidi_setPara(bidi_.getAlias(), text_.data(), *length, starts_on_right ? 1 : 0, nullptr,
                  &status_);
    check();
  }

  const std::u16string& text() const { return text_; }
  bool is_turned(size_t unit) const {
    return ubidi_getLevelAt(bidi_.getAlias(), static_cast<int32_t>(unit)) % 2 == 1;
  }

  std::string reordered(uint16_t options = 0) {
    std::u16string target(text_.size(), u'\0');
    ubidi_writeReordered(bidi_.getAlias(), target.data(), static_cast<int32_t>(target.size()),
                         options, &status_);
    check();
    return utf16_to_utf8(target);
  }

  // Where each unit of the reordered line comes from.
  std::vector<int32_t> origins() {
    std::vector<int32_t> units(text_.size());
    if (units.empty()) return units;  // ICU takes no null
    ubidi_getVisualMap(bidi_.getAlias(), units.data(), &status_);
    check();
    return units;
  }

 private:
  // Any text will do, so ICU fails only for want of memory.
  void check() const {
    if (U_FAILURE(status_)) throw std::bad_alloc();
  }

  std::u16string text_;
  icu::LocalUBiDiPointer bidi_;
  UErrorCode status_ = U_ZERO_ERROR;
};

// While their line is turned, digits among Latin letters stand for themselves plus this. It lies in
// a private use area, whose characters are written as Latin letters.
constexpr char32_t kAsLetter = 0x10FF00;

// Between Latin texts that are read one after the other from the right, while their line is turned.
// Unicode keeps it for letters from the right.
constexpr char32_t kBetweenTexts = 0x1EFFF;

bool is_stand_in(char32_t c) { return c == kAsLetter || c == kBetweenTexts; }

bool starts_with_stand_in(std::u16string_view text) {
  return text.starts_with(u"\U0010FF00") || text.starts_with(u"\U0001EFFF");
}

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

// The line with kAsLetter after the signs of each lone Latin letter, as in "C++", "C#" and "A*",
// which keeps them there. In "D+סידן" and "a*2" they join it to what follows.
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

std::string without_stand_ins(std::string_view line) {
  std::string out;
  out.reserve(line.size());
  while (!line.empty()) {
    const char32_t c = pop_code_point(line);
    if (is_stand_in(c)) continue;
    append_utf8(out, c > kAsLetter && is_ascii_digit(c - kAsLetter) ? c - kAsLetter : c);
  }
  return out;
}

std::string as_it_stands(std::string_view line, bool starts_on_right,
                         std::string_view letter_before, uint16_t options) {
  spend_on_pairing_brackets(line);
  std::string visual =
      DirectedLine(std::string(letter_before).append(line), starts_on_right).reordered(options);
  visual.resize(visual.size() - letter_before.size());
  return without_stand_ins(visual);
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
    const int32_t bracket = bracket_type(c);
    if (is_right_to_left(c) || direction == U_ARABIC_NUMBER) break;
    if (bracket == U_BPT_OPEN && (!has_letter || ++open_brackets > kMostOpenBrackets)) break;
    if (bracket == U_BPT_CLOSE && --open_brackets < 0) break;

    const bool is_letter = direction == U_LEFT_TO_RIGHT;
    has_letter |= is_letter;
    // With a sign such as "%" after it.
    is_number = is_ascii_digit(c) || (is_number && direction == U_EUROPEAN_NUMBER_TERMINATOR);
    if (open_brackets > 0) continue;
    if (is_letter || is_number || bracket == U_BPT_CLOSE) length = line.size() - rest.size();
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
  const bool precedes_single_sign = is_whitespace(second) || bracket_type(second) == U_BPT_CLOSE;
  return !precedes_single_sign && !ends_in_dots(left);
}

// The brackets that a line starts with, such as "(a.aspx)" in "(a.aspx) Login", if they hold Latin
// text alone and a Latin word follows.
std::string_view leading_latin_brackets(std::string_view line) {
  std::string_view rest = line;
  const char32_t first = pop_code_point(rest);
  if (bracket_type(first) == U_BPT_NONE) return "";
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

// A line from the right, as it stands, with what parts Latin texts that were drawn one by one from
// there: before each comma as in "CSS ,HTML", and after brackets that no Latin text stands before.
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
    const bool starts_text = is_comma(c) && is_comma_from_right(left, right);
    if (starts_text) append_utf8(out, kBetweenTexts);
    append_utf8(out, c);
    if (place == end_of_brackets) append_utf8(out, kBetweenTexts);
    if (starts_text || is_right_to_left(c)) follows_latin_text = false;
    if (is_left_to_right(c)) follows_latin_text = true;
  }
  return out;
}

// The line with the digits of Latin text as letters. Whether "Boeing 747" or "747 Boeing" was
// written does not show from its place among Hebrew, so it is read as it stands.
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

size_t count_unmatched_brackets(std::string_view text) {
  size_t open = 0;
  size_t closed = 0;
  while (!text.empty()) {
    const int32_t type = bracket_type(pop_code_point(text));
    if (type == U_BPT_OPEN) {
      ++open;
    } else if (type == U_BPT_CLOSE) {
      if (open > 0) {
        --open;
      } else {
        ++closed;
      }
    }
  }
  return open + closed;
}

// Whether the text has one bracket, at the edge of a word, and words on both sides of it.
bool has_bracket_between_words(std::string_view text) {
  const std::u32string characters = to_utf32(text);
  const auto is_bracket = [](char32_t c) { return bracket_type(c) != U_BPT_NONE; };
  const auto bracket = std::ranges::find_if(characters, is_bracket);
  return std::ranges::count_if(characters, is_bracket) == 1 &&
         std::any_of(characters.begin(), bracket, is_letter_or_digit) &&
         std::any_of(bracket, characters.end(), is_letter_or_digit) &&
         !(is_letter_or_digit(bracket[-1]) && is_letter_or_digit(bracket[1]));
}

// For a line as it stands.
DirectedLine to_be_read(std::string_view visual, bool starts_on_right) {
  return DirectedLine(visual, starts_on_right, UBIDI_REORDER_INVERSE_LIKE_DIRECT);
}

std::string as_read(std::string_view visual, bool starts_on_right) {
  DirectedLine line = to_be_read(visual, starts_on_right);
  std::string logical = line.reordered();
  // Fonts name a bracket by its meaning, or by its shape, which depends on the direction.
  const size_t unmatched = count_unmatched_brackets(logical);
  if (unmatched > 0) {
    std::string mirrored = line.reordered(UBIDI_DO_MIRRORING);
    if (count_unmatched_brackets(mirrored) < unmatched) logical = std::move(mirrored);
  }
  return logical;
}

// A line as it stands, with what tells how its Latin text is read.
std::string with_stand_ins(std::string_view line, bool starts_on_right, LatinTexts latin_texts) {
  const bool are_apart = starts_on_right && latin_texts == LatinTexts::FromRight;
  return with_latin_text(are_apart ? with_latin_texts_apart(line) : line, starts_on_right);
}

// Where each character of the directed line, which may have more stand-ins, stands in `line`.
std::vector<uint32_t> places_in(std::string_view line, DirectedLine directed) {
  const std::u16string& text = directed.text();
  // By unit, the place of the character that it starts.
  constexpr uint32_t kNone = UINT32_MAX;
  std::vector<uint32_t> places(text.size(), kNone);
  uint32_t place = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (is_low_surrogate(text[i]) || starts_with_stand_in(std::u16string_view(text).substr(i))) {
      continue;
    }
    while (is_stand_in(pop_code_point(line))) ++place;  // the line can have its own
    places[i] = place++;
  }
  std::vector<uint32_t> found;
  found.reserve(place);
  for (const int32_t unit : directed.origins()) {
    if (places[unit] != kNone) found.push_back(places[unit]);
  }
  return found;
}

// A text as it is read, with kBetweenTexts wherever its Latin texts may have been drawn one by one
// from the right: after the comma of "HTML, CSS", before the bracket of "Login (a.aspx)" and before
// the number of "UML ... 8".
std::string with_read_texts_apart(std::string_view text) {
  std::string out;
  char32_t before = U'\0';
  while (!text.empty()) {
    const char32_t c = pop_code_point(text);
    const bool follows_comma = is_comma(before) && is_whitespace(c);
    const bool starts_brackets = is_whitespace(before) && bracket_type(c) != U_BPT_NONE;
    const bool is_page_number = is_ascii_digit(c) && ends_in_dots(out);
    if (follows_comma || starts_brackets || is_page_number) append_utf8(out, kBetweenTexts);
    append_utf8(out, c);
    before = c;
  }
  return out;
}

}  // namespace

std::string visual_to_logical(std::string_view line, bool starts_on_right, LatinTexts latin_texts) {
  return without_stand_ins(
      as_read(with_stand_ins(line, starts_on_right, latin_texts), starts_on_right));
}

std::string logical_to_visual(std::string_view line, bool starts_on_right) {
  return as_it_stands(with_signs_of_letters(line), starts_on_right, "", 0);
}

std::vector<uint32_t> places_as_read(std::string_view line, bool starts_on_right,
                                     LatinTexts latin_texts) {
  return places_in(line,
                   to_be_read(with_stand_ins(line, starts_on_right, latin_texts), starts_on_right));
}

std::vector<uint32_t> places_as_seen(std::string_view line, bool starts_on_right,
                                     std::string_view letter_before) {
  spend_on_pairing_brackets(line);
  const std::string text = std::string(letter_before).append(line);
  std::vector<uint32_t> seen =
      places_in(text, DirectedLine(with_signs_of_letters(text), starts_on_right));
  const size_t left_out = count_code_points(letter_before);
  std::erase_if(seen, [&](uint32_t place) { return place < left_out; });
  for (uint32_t& place : seen) place -= left_out;
  return seen;
}

std::string with_numbers_apart(std::string_view line, bool starts_on_right) {
  const std::string visual = logical_to_visual(line, starts_on_right);
  return without_stand_ins(as_read(with_signs_of_letters(visual), /*starts_on_right=*/true));
}

std::string with_drawn_brackets(std::string_view line, bool starts_on_right) {
  spend_on_pairing_brackets(line);
  const DirectedLine directed(line, starts_on_right);
  std::u16string drawn = directed.text();
  for (size_t i = 0; i < drawn.size(); ++i) {
    if (directed.is_turned(i)) drawn[i] = static_cast<char16_t>(u_charMirror(drawn[i]));
  }
  return utf16_to_utf8(drawn);
}

bool has_turnable_brackets(std::string_view text) {
  std::u32string open;
  bool has_any = false;
  bool has_word = false;
  while (!text.empty()) {
    const char32_t c = pop_code_point(text);
    const char32_t other = turned_bracket(c);
    has_word |= is_letter_or_digit(c);
    has_any |= other != c;
    if (c < other) {
      open += c;
    } else if (c > other) {
      if (!open.ends_with(other)) return false;
      open.pop_back();
    }
  }
  return has_any && has_word && open.empty();
}

bool is_in_turned_brackets(std::string_view text) {
  text = trim(text);
  if (text.size() < 3 || text.front() != ')' || text.back() != '(') return false;
  return std::ranges::none_of(to_utf32(text.substr(1, text.size() - 2)), [](char32_t c) {
    return c == '.' || is_whitespace(c) || turned_bracket(c) != c;
  });
}

char32_t turned_bracket(char32_t c) {
  return static_cast<char32_t>(u_charMirror(static_cast<UChar32>(c)));
}

std::string with_turned_brackets(std::string_view text) {
  std::string turned;
  turned.reserve(text.size());
  while (!text.empty()) append_utf8(turned, turned_bracket(pop_code_point(text)));
  return turned;
}

std::vector<std::string> possible_orders(std::string_view text) {
  if (!has_right_to_left_letters(text)) return {std::string(text)};
  std::vector<std::string> orders = possible_orders_from_right(text);
  // Without the other one of its pair, nothing tells whether a page names it by its shape.
  if (has_bracket_between_words(text)) {
    std::ranges::move(possible_orders_from_right(with_turned_brackets(text)),
                      std::back_inserter(orders));
  }
  return orders;
}

std::vector<std::string> possible_orders_from_right(std::string_view text, bool may_be_mirrored) {
  std::vector<std::string> orders{std::string(text)};
  const auto add = [&](std::string order) {
    if (std::ranges::find(orders, order) == orders.end()) orders.push_back(std::move(order));
  };
  const std::string with_signs = with_signs_of_letters(text);
  const auto add_all = [&](uint16_t options) {
    for (const std::string_view line : {text, std::string_view(with_signs)}) {
      add(as_it_stands(line, true, "", options));
      add(as_it_stands(line, false, "", options));
      add(as_it_stands(line, true, "\u0627", options));  // after an Arabic letter
    }
  };
  add_all(0);
  // The end of "f(x)" is not the start of "(x)".
  if (may_be_mirrored && count_unmatched_brackets(text) == 0) add_all(UBIDI_DO_MIRRORING);
  return orders;
}

std::vector<std::string> orders_with_texts_apart(std::string_view text) {
  const std::string with_signs = with_signs_of_letters(text);
  const std::string apart = with_read_texts_apart(with_signs);
  if (apart == with_signs || std::ranges::none_of(to_utf32(text), is_left_to_right)) return {};
  std::string order = as_it_stands(apart, true, "", 0);
  std::string mirrored = as_it_stands(apart, true, "", UBIDI_DO_MIRRORING);
  if (mirrored == order) return {std::move(order)};
  return {std::move(order), std::move(mirrored)};
}

bool may_follow(std::string_view letter, std::string_view order, std::string_view text) {
  const auto without_brackets = [](std::string_view line) {
    std::u32string rest = to_utf32(line);
    std::erase_if(rest, [](char32_t c) { return turned_bracket(c) != c; });
    return rest;
  };
  const auto is_sought = [&](std::string_view line) {
    return without_brackets(as_it_stands(line, true, letter, 0)) == without_brackets(order);
  };
  return is_sought(text) || is_sought(with_signs_of_letters(text));
}

}  // namespace support
