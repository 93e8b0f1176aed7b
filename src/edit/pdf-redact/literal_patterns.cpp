#include "edit/pdf-redact/literal_patterns.h"

#include <fmt/core.h>
#include <re2/re2.h>

#include <algorithm>
#include <optional>
#include <utility>

#include "base/support/ascii.h"
#include "base/support/functional.h"
#include "base/support/printed_kinds.h"
#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_redact::search_redact {
namespace {

// For U+0000, which views have where nothing is to be found.
constexpr std::string_view kNoMatch = R"([^\x00-\x{10FFFF}])";

// Those of the alphabets that the letters are of, Hebrew and Arabic, as in a class. All of both
// would leave no room for the words of a whole page.
std::string vowel_points_for(std::u32string_view letters) {
  constexpr char32_t kHebrew = 0x590;
  constexpr char32_t kArabic = 0x600;
  constexpr char32_t kEnd = 0x700;
  std::u32string points;
  for (char32_t c = kHebrew; c < kEnd; ++c) {
    const auto has_alphabet = [&](char32_t letter) {
      return letter >= kHebrew && letter < kEnd && (letter < kArabic) == (c < kArabic);
    };
    if (support::is_vowel_point(c) && std::ranges::any_of(letters, has_alphabet)) points += c;
  }
  return support::to_utf8(points);
}

// Among letters of both directions, these kinds of a typed sign can stand where it does not itself.
struct SignFromRight {
  char32_t typed;
  std::u32string_view kinds;  // a letter from the right comes first
};
constexpr SignFromRight kSignsFromRight[] = {
    {U'\'', U"\u05F3"}, {U'"', U"\u05F4"}, {U'-', U"\u05BE\u2013\u2014"}};

std::string with_each(std::string_view text, support::FunctionRef<char32_t(char32_t)> changed) {
  std::u32string characters = support::to_utf32(text);
  std::ranges::transform(characters, characters.begin(), changed);
  return support::to_utf8(characters);
}

std::string with_digits(std::string_view text, char32_t zero) {
  return with_each(text, [&](char32_t c) {
    const bool is_digit = support::is_ascii_digit(c) || support::is_arabic_or_persian_digit(c);
    return is_digit ? zero + *support::digit_value(c) : c;
  });
}

std::string with_typed_signs(std::string_view text) {
  return with_each(
      text, [](char32_t c) { return c == support::kSoftHyphen ? c : support::typed_sign(c); });
}

// Only those signs that can then stand elsewhere. In a word from the right, or between it and a
// number, all kinds have the same place.
std::string with_signs_from_right(std::string_view text) {
  std::u32string characters = support::to_utf32(text);
  for (size_t i = 0; i < characters.size(); ++i) {
    const auto sign = std::ranges::find(kSignsFromRight, characters[i], &SignFromRight::typed);
    if (sign == std::end(kSignsFromRight)) continue;
    const char32_t before = i > 0 ? characters[i - 1] : 0;
    const char32_t after = i + 1 < characters.size() ? characters[i + 1] : 0;
    const bool is_in_word = (support::is_right_to_left(before) &&
                             (support::is_right_to_left(after) || support::is_numeric(after))) ||
                            (support::is_numeric(before) && support::is_right_to_left(after));
    if (!is_in_word) characters[i] = sign->kinds.front();
  }
  return support::to_utf8(characters);
}

// Whichever digits and signs the page has. Arabic and Hebrew ones change places where the others
// keep theirs, so only the orders that they alone can have are written with them.
template <typename Find>
std::vector<std::string> orders_of_any_kind(std::string_view text, bool is_from_right, Find find) {
  constexpr char32_t kArabicZero = 0x660;
  const std::string typed = with_digits(text, U'0');
  std::vector<std::string> orders = find(typed);
  const auto add_with = [&](const std::string& other_kinds) {
    if (other_kinds == typed) return;
    for (std::string& order : find(other_kinds)) {
      const std::string order_as_typed = with_digits(with_typed_signs(order), U'0');
      if (std::ranges::find(orders, order_as_typed) == orders.end()) {
        orders.push_back(std::move(order));
      }
    }
  };
  add_with(with_digits(text, kArabicZero));
  if (is_from_right) add_with(with_signs_from_right(typed));
  return orders;
}

// The character that two together look like, in either order: "هٔ" is also stored as one.
std::optional<char32_t> look_alike_of_both(char32_t first, char32_t second) {
  constexpr char32_t kHeh = 0x647;
  constexpr char32_t kHamzaAbove = 0x654;
  constexpr char32_t kHehWithHamza = 0x6C0;
  const bool is_pair = std::minmax({first, second}) == std::pair(kHeh, kHamzaAbove);
  return is_pair ? std::optional(kHehWithHamza) : std::nullopt;
}

// The text with those two in place of the one.
std::string with_hamzas_apart(std::string text) {
  constexpr std::string_view kHehWithHamza = "\u06C0";
  constexpr std::string_view kHehAndHamza = "\u0647\u0654";
  for (size_t i = 0; (i = text.find(kHehWithHamza, i)) != text.npos; i += kHehAndHamza.size()) {
    text.replace(i, kHehWithHamza.size(), kHehAndHamza);
  }
  return text;
}

}  // namespace

LiteralPatterns::LiteralPatterns(std::string_view text, bool case_sensitive, bool has_all_points)
    : text_(with_hamzas_apart(std::string(text))), case_sensitive_(case_sensitive) {
  const std::u32string characters = support::to_utf32(text);
  const bool is_from_right = support::has_right_to_left_letters(text);
  has_word_ = std::ranges::any_of(characters, support::is_letter_or_digit);
  if (is_from_right && !has_all_points &&
      std::ranges::none_of(characters, support::is_vowel_point)) {
    points_ = vowel_points_for(characters);
  }
  if (has_word_) text_ = with_typed_signs(text_);
  orders_ = orders_of_any_kind(text_, has_word_ && is_from_right, support::possible_orders);
}

std::string LiteralPatterns::as_typed(std::string_view within_words) const {
  return pattern_of(text_, Direction::AsRead, within_words);
}

std::string LiteralPatterns::in_any_order(std::string_view within_words) const {
  return pattern_of_any(orders_, within_words);
}

std::string LiteralPatterns::among_right_to_left(std::string_view within_words) const {
  const auto orders = orders_of_any_kind(text_, false, [](std::string_view ordered) {
    return support::possible_orders_from_right(ordered);
  });
  return pattern_of_any(orders.size() > orders_.size() ? orders : orders_, within_words);
}

std::string LiteralPatterns::pattern_of_any(std::span<const std::string> orders,
                                            std::string_view within_words) const {
  std::string pattern;
  for (const std::string& order : orders) {
    pattern += pattern.empty() ? "(?:" + pattern_of(order, Direction::AsRead, within_words)
                               : "|" + pattern_of(order, Direction::AsItStands, within_words);
  }
  return pattern + ")";
}

std::string LiteralPatterns::pattern_of(std::string_view order, Direction direction,
                                        std::string_view within_words) const {
  // What is read from left to right does not go on in the line above.
  const std::string_view line_above = direction == Direction::AsRead ? "" : R"(\x1C)";
  const std::string any_points = points_.empty() ? "" : "[" + points_ + "]*";
  const std::string between_letters =
      fmt::format(R"([\x1D\xAD]?[{}{}{}\x{{640}}]*)", within_words, line_above, points_);
  const std::string blanks = fmt::format(R"({}\x1E\t-\r\x85\pZ)", line_above);
  const std::string between_words =
      fmt::format(R"({}[{}\x1F][{}\x1F{}]*)", any_points, blanks, blanks, points_);
  const auto between = [&](char32_t before, char32_t after, bool has_space) {
    if (support::are_set_apart(before, after)) {
      return fmt::format("[{}{}{}]*", within_words, blanks, has_space ? R"(\x1F)" : "");
    }
    return has_space ? between_words : between_letters;
  };

  std::string pattern;
  std::optional<char32_t> before;
  bool follows_space = false;
  while (!order.empty()) {
    const char32_t c = support::pop_code_point(order);
    if (support::is_whitespace(c)) {
      follows_space = true;
      continue;
    }
    if (before) {
      pattern += between(*before, c, follows_space);
    } else if (follows_space) {
      pattern += between_words;
    }
    before = c;
    follows_space = false;
    std::string_view rest = order;
    const char32_t next = rest.empty() ? 0 : support::pop_code_point(rest);
    if (const auto both = look_alike_of_both(c, next)) {
      pattern += "(?:" + letter(*both) + "|" + letter(c) + between_letters + letter(next) + ")";
      before = next;
      order = rest;
    } else {
      pattern += letter(c);
    }
    if (c == support::kSoftHyphen) pattern += '?';
  }
  if (follows_space) return pattern + between_words;
  // As it stands, nothing tells which letter the points before or after it belong to.
  return direction == Direction::AsRead ? pattern + any_points : pattern;
}

std::string LiteralPatterns::letter(char32_t c) const {
  if (c == 0) return std::string(kNoMatch);
  std::u32string kinds = support::printed_kinds(c, support::Kinds::All);
  if (has_word_) {
    const auto sign = std::ranges::find_if(
        kSignsFromRight, [&](const SignFromRight& row) { return row.kinds.front() == c; });
    if (sign != std::end(kSignsFromRight)) kinds = sign->kinds;
    constexpr std::u32string_view kTurkish = U"\u0130\u0131";
    if (!case_sensitive_ && (c == 'i' || c == 'I' || kTurkish.find(c) != kTurkish.npos)) {
      kinds = support::printed_kinds(U'i', support::Kinds::All).append(kTurkish);
    }
  } else {
    // Signs alone mean just themselves, but for hyphens.
    std::erase_if(kinds, [&](char32_t kind) {
      return kind != c && !(support::is_hyphen(c) && support::is_hyphen(kind));
    });
  }
  std::string alike = re2::RE2::QuoteMeta(support::to_utf8(kinds));
  // The hyphen at the end of a line.
  if (support::is_hyphen(c)) alike += R"(\x1D)";
  return kinds.size() > 1 ? "[" + alike + "]" : alike;
}

std::string without_arabic_vowel_points(std::string_view text) {
  std::u32string characters = support::to_utf32(text);
  if (std::ranges::none_of(characters, support::is_letter_or_digit)) return std::string(text);
  std::erase_if(characters, [](char32_t c) { return c > 0x600 && support::is_vowel_point(c); });
  return support::to_utf8(characters);
}

}  // namespace pdf_redact::search_redact
