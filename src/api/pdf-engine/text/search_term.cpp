#include "api/pdf-engine/text/search_term.h"

#include <algorithm>
#include <span>

#include "api/pdf-engine/text/assembly.h"
#include "api/pdf-engine/text/ideographs.h"
#include "base/support/ascii.h"
#include "base/support/bytes.h"
#include "base/support/printed_kinds.h"
#include "base/support/reading_order.h"
#include "base/support/split.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_engine::text {
namespace {

// In a comparable text, takes the place of a blank as in "3 年". It may be typed and not shown, or
// shown and not typed. No page has this character.
constexpr char kNarrowBlank = '\x0E';

char32_t plain_character(char32_t c) {
  if (support::is_hyphen(c)) return U'-';
  return c == U'İ' || c == U'ı' ? U'i' : c;  // Turkish has a dotted "I" and an "i" without its dot
}

// Whether the text starts with the part, of which each character can be any of several. Each kBreak
// may be "", "-" or "- ". No two breaks are beside each other. Beside a wide sign, blanks count for
// nothing.
bool may_start_with(std::u32string_view text, std::span<const std::u32string> part,
                    support::WorkTally& work) {
  const auto skip = [&](char32_t c) {
    const bool is_next = !part.empty() && part.front().find(c) != std::u32string::npos;
    if (is_next) part = part.subspan(1);
    return is_next;
  };
  uint64_t steps = 0;
  char32_t before = 0;
  // For a blank that only one of the two has, and the character after it in the text.
  const auto is_beside_wide_sign = [&](size_t next) {
    return support::narrow_sign(before) || (next < text.size() && support::narrow_sign(text[next]));
  };
  for (; !text.empty() && !part.empty(); ++steps) {
    const char32_t c = text.front();
    if (!skip(c)) {
      const char32_t sought = part.front().front();
      if (sought == kNarrowBlank || (sought == U' ' && is_beside_wide_sign(0))) {
        part = part.subspan(1);
        continue;
      }
      if (c == kBreak) {
        if (skip(U'-')) skip(U' ');
      } else if (c != kNarrowBlank && !(c == U' ' && is_beside_wide_sign(1))) {
        break;
      }
    }
    before = c;
    text.remove_prefix(1);
  }
  work.add(steps);
  return part.empty();
}

bool may_contain(std::u32string_view text, std::span<const std::u32string> part) {
  const std::u32string starts = part.front() + char32_t{kBreak};
  support::WorkTally work;
  for (size_t at = 0; (at = text.find_first_of(starts, at)) != text.npos; ++at) {
    if (may_start_with(text.substr(at), part, work)) return true;
  }
  return false;
}

// Whether the text has the part with turned brackets, as some fonts name them. In "(03)5(12)" and
// "<td>5</td>", those beside the "5" belong to others.
bool has_with_turned_brackets(std::string_view text, std::string_view part) {
  const auto is_bracket = [](char32_t c) { return support::turned_bracket(c) != c; };
  const auto adjoins = [](std::string_view rest, auto pop) {
    const char32_t c = rest.empty() ? U' ' : pop(rest);
    return support::is_letter_or_digit(c) || c == '/';
  };
  const std::string turned = support::with_turned_brackets(part);
  std::string_view ends = turned;
  const bool is_enclosed =
      is_bracket(support::pop_code_point(ends)) && is_bracket(support::pop_last_code_point(ends));
  for (size_t at = 0; (at = text.find(turned, at)) != text.npos; ++at) {
    const bool is_between = is_enclosed &&
                            adjoins(text.substr(0, at), support::pop_last_code_point) &&
                            adjoins(text.substr(at + turned.size()), support::pop_code_point);
    if (!is_between) return true;
  }
  return false;
}

// Whether `is_in` finds the term in the text, of which a seam can be a space or nothing, and a soft
// hyphen a hyphen or nothing.
template <typename IsIn>
bool is_in_any_spelling(std::string text, IsIn is_in) {
  return is_in(text) || (std::erase(text, kSeam) > 0 && is_in(text)) ||
         (support::contains(text, "\u00AD") && is_in(support::with_plain_hyphens(text)));
}

}  // namespace

SearchTerm::Order::Order(std::string_view text) : letters(text) {
  std::u32string typed = support::to_utf32(text);
  for (char32_t& c : typed) {
    // Many fonts show other digits in the place of these, so nobody can tell which ones a page has.
    if (support::is_arabic_or_persian_digit(c)) c = U'0' + *support::digit_value(c);
  }
  kinds = support::printed_kinds_of_term(typed, support::Kinds::All);
  for (std::u32string& kinds_of_one : kinds) {
    support::append_utf8(in_ascii, std::ranges::min(kinds_of_one));
    if (kinds_of_one == U" ") kinds_of_one += kNarrowBlank;
    if (kinds_of_one.front() == kNarrowBlank) kinds_of_one += U' ';
  }
}

SearchTerm::SearchTerm(std::string_view term) {
  constexpr char32_t kFirstHebrewPoint = 0x591;
  constexpr char32_t kFirstArabicPoint = 0x610;
  const bool has_word = std::ranges::any_of(support::to_utf32(term), support::is_letter_or_digit);
  if (has_word) first_optional_point_ = kFirstArabicPoint;
  // As marks of our own, they would be found.
  std::string sought(term);
  std::ranges::replace(sought, kBreak, '\0');
  std::ranges::replace(sought, kNarrowBlank, '\0');
  const auto add_orders = [this](std::string_view spelling) {
    for (const std::string& order : support::possible_orders(comparable(spelling))) {
      orders_.emplace_back(order);
    }
  };
  add_orders(sought);
  if (support::contains(sought, "\u00AD")) add_orders(support::with_plain_hyphens(sought));
  const std::string& letters = orders_[0].letters;
  // Who types those of a Hebrew word seeks them.
  const bool has_points = std::ranges::any_of(support::to_utf32(letters), support::is_vowel_point);
  if (has_word && !has_points) first_optional_point_ = kFirstHebrewPoint;
  has_digit_ = std::ranges::any_of(letters, support::is_ascii_digit);
  has_turnable_brackets_ = support::has_turnable_brackets(letters);
  // A number beside "‹Rex›" parts its brackets.
  may_be_read_otherwise_ =
      support::is_number(letters) ||
      (has_turnable_brackets_ &&
       std::ranges::any_of(support::to_utf32(letters), support::is_left_to_right));
}

bool SearchTerm::is_on(const PageContent& page) const {
  const auto is_in = [this](std::string_view text) { return is_in_text(text); };
  const std::vector<std::string> texts = texts_to_search(page.spans, page.rules);
  for (const std::string& text : texts) {
    if (is_in_any_spelling(text, is_in)) return true;
  }
  const auto sentences = without_line_numbers(texts.front());
  if (sentences && is_in_any_spelling(*sentences, is_in)) return true;
  const auto drawn = may_be_read_otherwise_ ? text_as_drawn(page.spans, page.rules) : std::nullopt;
  return drawn && is_in_any_spelling(*drawn, [this](std::string_view text) {
           // The right end of a line and the left end of the next one are no neighbours.
           return std::ranges::any_of(support::split_lines(text), [this](std::string_view line) {
             return is_among_right_to_left(comparable(line));
           });
         });
}

std::string SearchTerm::comparable(std::string_view text) const {
  constexpr char32_t kDotAbove = 0x307;
  const std::u32string plain = support::to_utf32(support::to_plain_letters(text));
  std::u32string letters;
  letters.reserve(plain.size());
  bool follows_line_end = false;
  for (const char32_t c : plain) {
    const bool follows_blank = letters.ends_with(U' ');
    if (c > U' ' && c < 0x7F && !follows_blank) {  // as nearly all
      letters += c;
      continue;
    }
    if (support::is_whitespace(c)) {
      follows_line_end = c == U'\n' || (follows_blank && follows_line_end);
      if (!follows_blank) letters += U' ';
    } else if (c == kDotAbove && letters.ends_with(U'i')) {
      continue;  // in small letters, "İ" is an "i" and this
    } else if (c < first_optional_point_ || !support::is_vowel_point(c)) {
      const char32_t before = follows_blank && letters.size() > 1 ? letters.end()[-2] : c;
      const bool may_be_set_apart = is_ideograph(before) != is_ideograph(c) && !follows_line_end;
      if (may_be_set_apart && support::are_set_apart(before, c)) letters.back() = kNarrowBlank;
      letters += plain_character(c);
    }
  }
  return support::to_lowercase(support::to_utf8(letters));
}

bool SearchTerm::is_in_letters(std::string_view letters) const {
  if (orders_[0].letters.empty()) return true;
  const auto is_plain = [](char c) { return static_cast<uint8_t>(c) < 0x80 && c != kBreak; };
  if (std::ranges::all_of(letters, is_plain)) {
    return std::ranges::any_of(orders_, [&](const Order& order) {
      return support::find(support::as_bytes(letters), order.in_ascii).has_value();
    });
  }
  const std::u32string characters = support::to_utf32(letters);
  return std::ranges::any_of(
      orders_, [&](const Order& order) { return may_contain(characters, order.kinds); });
}

bool SearchTerm::is_among_right_to_left(std::string_view letters) const {
  return is_in_letters(letters) ||
         (has_turnable_brackets_ && has_with_turned_brackets(letters, orders_[0].letters));
}

bool SearchTerm::is_in_text(std::string_view text) const {
  const std::string letters = comparable(text);
  if (!support::has_right_to_left_letters(text)) return is_in_letters(letters);
  if (is_among_right_to_left(letters)) return true;
  // Only numbers leave open how a line with letters of both directions is to be read.
  if (!has_digit_) return false;
  // In bytes. The time to turn a line can grow with the square of its brackets.
  constexpr size_t kLongestLine = 2000;
  // A line of a page from the left can start on either side.
  const bool may_start_on_left = support::right_to_left_surplus(text) <= 0;
  return std::ranges::any_of(support::split_lines(text), [&](std::string_view line) {
    if (line.size() > kLongestLine || !support::mixes_directions(line)) return false;
    const std::string letters = comparable(line);
    return is_in_letters(support::with_numbers_apart(letters, /*starts_on_right=*/true)) ||
           (may_start_on_left && is_in_letters(support::with_numbers_apart(letters, false)));
  });
}

}  // namespace pdf_engine::text
