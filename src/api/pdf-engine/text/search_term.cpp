#include "api/pdf-engine/text/search_term.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "api/pdf-engine/text/assembly.h"
#include "base/support/ascii.h"
#include "base/support/bytes.h"
#include "base/support/reading_order.h"
#include "base/support/split.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_engine::text {
namespace {

// Texts that a search takes for the same.
std::string comparable(std::string_view text) {
  const std::string letters = support::single_spaced(support::to_plain_letters(text));
  return support::to_lowercase(support::with_plain_hyphens(letters));
}

// Whether the text starts with the part, if each kBreak may be "", "-" or "- ". No two breaks
// are beside each other.
bool may_start_with(std::string_view text, std::string_view part, support::WorkTally& work) {
  size_t read = 0;
  while (read < text.size() && !part.empty()) {
    const char c = text[read++];
    if (c == kBreak) {
      if (part.front() == '-') part.remove_prefix(part.starts_with("- ") ? 2 : 1);
    } else if (part.front() == c) {
      part.remove_prefix(1);
    } else {
      break;
    }
  }
  work.add(read);
  return part.empty();
}

bool may_contain(std::string_view text, std::string_view part) {
  if (part.empty()) return true;
  if (text.find(kBreak) == text.npos) {
    return support::find(support::as_bytes(text), part).has_value();
  }
  support::WorkTally work;
  while (!text.empty() && !may_start_with(text, part, work)) text.remove_prefix(1);
  return !text.empty();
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

SearchTerm::SearchTerm(std::string_view term)
    : orders_(support::possible_orders(comparable(term))) {
  if (support::contains(term, "\u00AD")) {
    std::ranges::move(support::possible_orders(comparable(support::with_plain_hyphens(term))),
                      std::back_inserter(orders_));
  }
  const std::string& letters = orders_[0];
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

bool SearchTerm::is_in_letters(std::string_view letters) const {
  return std::ranges::any_of(orders_,
                             [&](std::string_view order) { return may_contain(letters, order); });
}

bool SearchTerm::is_among_right_to_left(std::string_view letters) const {
  return is_in_letters(letters) ||
         (has_turnable_brackets_ && has_with_turned_brackets(letters, orders_[0]));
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
