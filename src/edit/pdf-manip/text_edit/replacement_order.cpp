#include "edit/pdf-manip/text_edit/replacement_order.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "base/support/reading_order.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_manip::text_edit {
namespace {

bool has_letters(std::string_view text) {
  return std::ranges::any_of(support::to_utf32(text), support::is_alphabetic);
}

bool is_sign(char32_t c) {
  return !support::is_numeric(c) && !support::is_whitespace(c) && support::turned_bracket(c) == c;
}

// Whether a text without letters goes from one digit to another, as "12-14" and "+972 3" do. One
// that starts with a sign can also end in one, as in "-5%".
bool has_digits_at_ends(std::string_view text) {
  const std::u32string characters = support::to_utf32(text);
  std::u32string_view number = characters;
  if (!number.empty() && is_sign(number.front())) {
    number.remove_prefix(1);
    if (!number.empty() && is_sign(number.back())) number.remove_suffix(1);
  }
  return !number.empty() && support::is_numeric(number.front()) &&
         support::is_numeric(number.back());
}

// Whether the replacement shows as it is typed: "Acme (3) Ltd." on every page, "(03) 555" or a date
// in the place of a word, and "12 kg" in that of one with no other right-to-left letter beside it.
bool stands_as_typed(const TextMatch& match, std::string_view replacement,
                     CoveredLetters& letters) {
  if (support::has_right_to_left_letters(replacement)) return false;
  const bool has_brackets = support::has_turnable_brackets(replacement);
  const bool is_number = !has_letters(replacement);
  if (has_brackets && !is_number) return true;
  return support::has_right_to_left_letters(match.text) &&
         ((is_number && (has_brackets || has_digits_at_ends(replacement))) ||
          !letters.has_right_to_left_beside(match));
}

// As "-5" does, and "+972 3".
bool is_number_with_sign_first(std::string_view text) {
  return !has_letters(text) && has_digits_at_ends(text) && is_sign(support::pop_code_point(text));
}

std::string_view without_stops(std::string_view text) {
  constexpr std::u32string_view kStops = U".,:،";
  for (std::string_view rest = text;
       !rest.empty() && kStops.find(support::pop_last_code_point(rest)) != kStops.npos;) {
    text = rest;
  }
  return text;
}

// Whether the sign before a number stands between that and the right-to-left letter next to it, as
// in a part of a word. As it is typed, it would stand beyond the number.
bool joins_word(const PageText& page, TextRange range, const TextMatch& match,
                std::string_view replacement, CoveredLetters& letters) {
  // The groups of "+972 3" would change places.
  const bool has_groups =
      std::ranges::any_of(support::to_utf32(replacement), support::is_whitespace);
  return !has_groups && is_number_with_sign_first(replacement) &&
         !is_number_with_sign_first(match.text) && page.is_line_from_right(range) &&
         letters.touches_right_to_left(match);
}

// Whether a comma, a point or a colon at the end of Latin text or a number belongs on its left, as
// what stands around it is read from the right. One that replaces another stays on its side. So
// does one that would take other signs, or the groups of a number, with it.
bool ends_in_stop_of_line(const PageText& page, TextRange range, const TextMatch& match,
                          std::string_view replacement, CoveredLetters& letters) {
  const std::string_view words = without_stops(replacement);
  if (words.empty() || words == replacement || without_stops(match.text) != match.text ||
      support::has_right_to_left_letters(match.text) ||
      support::has_right_to_left_letters(replacement) || support::has_turnable_brackets(words)) {
    return false;
  }
  const std::string around = page.letters_around(range);
  if (around.empty() || !letters.is_in_line_from_right(match)) return false;
  std::string_view rest = words;
  return (has_letters(words) && support::is_letter_or_digit(support::pop_code_point(rest))) ||
         std::ranges::is_sorted(support::places_as_seen(words, true, around));
}

// What the range shows from left to right, without its blanks.
std::u32string seen_text(const PageText& page, TextRange range) {
  struct Placed {
    double place;
    char32_t character;
  };
  std::vector<Placed> seen;
  const text_run::Glyph& first = page.glyph_of(range.start, range.source);
  for (uint32_t i = range.start; i < range.end; ++i) {
    const char32_t c = page.text(range.source).characters[i];
    if (c == kSeam || c == kLineEnd || support::is_whitespace(c)) continue;
    seen.push_back({page.step(first, page.glyph_of(i, range.source)), c});
  }
  std::ranges::stable_sort(seen, {}, &Placed::place);
  std::u32string text;
  for (const Placed& placed : seen) text += placed.character;
  return text;
}

// Whether the text would show so in this order.
bool is_seen(std::string_view text, const Order& order, std::u32string_view seen) {
  const std::u32string named = support::to_utf32(order.with_named_brackets(text));
  std::u32string shown;
  for (const uint32_t i : order.as_seen(text)) shown += named[i];
  std::erase_if(shown, support::is_whitespace);
  return shown == seen;
}

// By the letters of both texts and of their line.
Order order_of_letters(const PageText& page, TextRange range, std::string_view old_text,
                       bool is_from_right, bool is_mirrored, std::string_view replacement) {
  if (range.is_visual) {
    const Order order{true, page.letter_before(range), std::nullopt};
    const Order by_shape{true, order.letter_before};
    const Order from_left{false, "", std::nullopt};
    // A Hebrew word within a text from the left is drawn like that, too.
    const std::u32string seen = seen_text(page, range);
    if (is_seen(old_text, order, seen)) return order;
    if (is_seen(old_text, from_left, seen)) return from_left;
    // A single bracket shows how the font names it.
    return is_seen(old_text, by_shape, seen) ? by_shape : order;
  }
  if (support::has_right_to_left_letters(old_text)) {
    if (is_mirrored) return {};
    // "12א" is read as it stands only in a line that starts on the left.
    return {is_from_right || old_text == support::logical_to_visual(old_text, true)};
  }
  if (support::has_right_to_left_letters(replacement)) {
    return {page.is_line_from_right(range) || support::right_to_left_surplus(replacement) > 0};
  }
  if (!is_from_right || is_mirrored || !page.is_line_from_right(range)) return {};
  return {true, "", std::nullopt};
}

// Of a number whose parts were drawn from the right: the first order that has it as it is seen.
// Only a bracket, or a sign beside different digits, tells them apart.
Order order_of_number(const PageText& page, TextRange range, std::string_view old_text,
                      const Order& usual) {
  const std::u32string seen = seen_text(page, range);
  // "1-1" is the same from both sides.
  if (!usual.starts_on_right && is_seen(old_text, usual, seen)) return usual;

  const Order orders[] = {{true, usual.letter_before},
                          {true},
                          {true, "\u0627"},
                          {},
                          {.starts_on_right = true, .turns_parts = true}};
  const bool usually_names_shapes = usual.names_shapes.value_or(false);
  for (Order order : orders) {
    for (const bool names_shapes : {usually_names_shapes, !usually_names_shapes}) {
      order.names_shapes = names_shapes;
      if (is_seen(old_text, order, seen)) return order;
    }
  }
  return usual;
}

std::vector<uint32_t> with_last_part_first(std::string_view line) {
  const std::u32string text = support::to_utf32(line);
  const auto is_of_part = [&](uint32_t i) { return support::is_letter_or_digit(text[i]); };
  std::vector<uint32_t> places(text.size());
  std::iota(places.rbegin(), places.rend(), 0);
  for (auto part = places.begin(); part != places.end();) {
    const auto end = std::find_if_not(part, places.end(), is_of_part);
    std::reverse(part, end);
    part = std::find_if(end, places.end(), is_of_part);
  }
  return places;
}

}  // namespace

std::vector<uint32_t> Order::as_seen(std::string_view line) const {
  if (turns_parts) return with_last_part_first(line);
  if (starts_on_right) return support::places_as_seen(line, *starts_on_right, letter_before);
  std::vector<uint32_t> places(support::count_code_points(line));
  std::iota(places.begin(), places.end(), 0);
  return places;
}

std::string Order::with_drawn_brackets(std::string_view text) const {
  if (!starts_on_right) return std::string(text);
  if (!names_shapes && !support::has_turnable_brackets(text)) return std::string(text);
  return support::with_drawn_brackets(text, *starts_on_right);
}

std::string Order::with_named_brackets(std::string_view text) const {
  if (names_shapes.value_or(true)) return with_drawn_brackets(text);
  // Such a font calls what opens a text from the left a closing bracket.
  return starts_on_right ? std::string(text) : support::with_drawn_brackets(text, true);
}

Order order_of_replacement(const PageText& page, TextRange range, const TextMatch& match,
                           bool is_from_right, std::string_view replacement,
                           CoveredLetters& letters) {
  const std::string& old_text = match.text;
  const bool is_mirrored = page.scan().is_mirrored(page.glyph_of(range.start, range.source));
  Order order;
  if (!is_mirrored && (joins_word(page, range, match, replacement, letters) ||
                       ends_in_stop_of_line(page, range, match, replacement, letters))) {
    order = {true, page.letter_before(range), std::nullopt};
  } else if (!stands_as_typed(match, replacement, letters)) {
    order = order_of_letters(page, range, old_text, is_from_right, is_mirrored, replacement);
  }
  if (!is_from_right || is_mirrored || support::has_right_to_left_letters(old_text) ||
      !page.text(range.source).has_right_to_left_letters) {
    return order;
  }
  const Order number = order_of_number(page, range, old_text, order);
  if (!has_letters(replacement)) return number;
  order.names_shapes = number.names_shapes;
  return order;
}

}  // namespace pdf_manip::text_edit
