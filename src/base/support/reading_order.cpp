#include "base/support/reading_order.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <iterator>
#include <new>

#include "base/support/checked.h"
#include "base/support/latin_texts.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace support {
namespace {

// For a reordering, which holds each character against the opening brackets before it.
void spend_on_pairing_brackets(std::string_view text) {
  // Each character adds the number of opening brackets up to and including itself. "((a" gives 1 +
  // 2 + 2 = 5, of which half, rounded down to 2, is spent. A line of nothing but opening brackets
  // therefore costs about a quarter of its length squared.
  uint64_t passed = 0;
  for (uint64_t before = 0; !text.empty();) {
    if (bracket_type(pop_code_point(text)) == Bracket::Opening) ++before;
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
    // This asks whether the length fits an int32_t, not whether it is zero: an empty line goes on.
    if (!length) throw std::bad_alloc();
    bidi_.adoptInstead(ubidi_openSized(*length, 0, &status_));
    // ICU applies the mode in the next ubidi_setPara, so it has to be set before that call.
    ubidi_setReorderingMode(bidi_.getAlias(), mode);
    // Level 1 makes the paragraph run from the right and level 0 from the left. Either is fixed
    // here, so ICU does not guess it from the first letter.
    ubidi_setPara(bidi_.getAlias(), text_.data(), *length, starts_on_right ? 1 : 0, nullptr,
                  &status_);
    // ICU functions return at once if the status is already a failure, so this one check covers
    // the opening too.
    check();
  }

  const std::u16string& text() const { return text_; }
  bool is_turned(size_t unit) const {
    // Odd levels run from right to left, even ones from left to right.
    return ubidi_getLevelAt(bidi_.getAlias(), static_cast<int32_t>(unit)) % 2 == 1;
  }

  std::string reordered(uint16_t options = 0) {
    // Neither reordering nor mirroring changes the number of units, so the target is as long as
    // the text. It has no room for a terminator, which ICU reports as a warning and not as a
    // failure.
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

  // ICU keeps a pointer to this text and no copy, so it must not change or move while `bidi_` is
  // in use. Lines are therefore built in place where they are used, even when a function returns
  // one.
  std::u16string text_;
  icu::LocalUBiDiPointer bidi_;
  UErrorCode status_ = U_ZERO_ERROR;
};

std::string as_it_stands(std::string_view line, bool starts_on_right,
                         std::string_view letter_before, uint16_t options) {
  spend_on_pairing_brackets(line);
  std::string visual =
      DirectedLine(std::string(letter_before).append(line), starts_on_right).reordered(options);
  // In a line from the right, a right-to-left letter put before the text stands at the far right,
  // which is the end of the string. Its bytes come off there, two for an alef. Callers give a
  // letter only together with `starts_on_right`.
  visual.resize(visual.size() - letter_before.size());
  return without_stand_ins(visual);
}

// Goes by depth alone and does not compare the kinds of brackets: ")a(" gives 2, while "(a)" and
// "(a]" both give 0.
size_t count_unmatched_brackets(std::string_view text) {
  size_t open = 0;
  size_t closed = 0;
  while (!text.empty()) {
    const Bracket type = bracket_type(pop_code_point(text));
    if (type == Bracket::Opening) {
      ++open;
    } else if (type == Bracket::Closing) {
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
  const auto is_bracket = [](char32_t c) { return bracket_type(c) != Bracket::None; };
  const auto bracket = std::ranges::find_if(characters, is_bracket);
  // The order of these conditions matters: once a letter or digit is known on both sides,
  // bracket[-1] and bracket[1] exist. "a (b" passes, "f(x" fails as its bracket touches both
  // words, and "(ab" fails as nothing precedes it.
  return std::ranges::count_if(characters, is_bracket) == 1 &&
         std::any_of(characters.begin(), bracket, is_letter_or_digit) &&
         std::any_of(bracket, characters.end(), is_letter_or_digit) &&
         !(is_letter_or_digit(bracket[-1]) && is_letter_or_digit(bracket[1]));
}

// For a line as it stands.
DirectedLine to_be_read(std::string_view visual, bool starts_on_right) {
  // In this mode ICU takes the order of standing as its input, so reordered() gives the order of
  // reading.
  return DirectedLine(visual, starts_on_right, UBIDI_REORDER_INVERSE_LIKE_DIRECT);
}

std::string as_read(std::string_view visual, bool starts_on_right) {
  DirectedLine line = to_be_read(visual, starts_on_right);
  std::string logical = line.reordered();
  // Fonts name a bracket by its meaning, or by its shape, which depends on the direction.
  const size_t unmatched = count_unmatched_brackets(logical);
  if (unmatched > 0) {
    std::string mirrored = line.reordered(UBIDI_DO_MIRRORING);
    // Mirroring must leave fewer unmatched brackets, not just as many. A single bracket is
    // unmatched either way, so it keeps its name.
    if (count_unmatched_brackets(mirrored) < unmatched) logical = std::move(mirrored);
  }
  return logical;
}

// A line as it stands, with what tells how its Latin text is read.
std::string with_stand_ins(std::string_view line, bool starts_on_right, LatinTexts latin_texts) {
  const bool are_apart = starts_on_right && latin_texts == LatinTexts::FromRight;
  return with_latin_text(are_apart ? with_latin_texts_apart(line) : line, starts_on_right);
}

// Where each character of the line stands in it, without its stand-ins.
std::vector<uint32_t> places_in(DirectedLine directed) {
  const std::u16string& text = directed.text();
  // By unit, the place of the character that it starts.
  constexpr uint32_t kNone = UINT32_MAX;
  std::vector<uint32_t> places(text.size(), kNone);
  uint32_t place = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (is_low_surrogate(text[i]) || starts_with_stand_in(std::u16string_view(text).substr(i))) {
      continue;
    }
    places[i] = place++;
  }
  std::vector<uint32_t> found;
  found.reserve(place);
  for (const int32_t unit : directed.origins()) {
    if (places[unit] != kNone) found.push_back(places[unit]);
  }
  return found;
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
  return places_in(to_be_read(with_stand_ins(line, starts_on_right, latin_texts), starts_on_right));
}

std::vector<uint32_t> places_as_seen(std::string_view line, bool starts_on_right,
                                     std::string_view letter_before) {
  spend_on_pairing_brackets(line);
  const std::string text = std::string(letter_before).append(line);
  std::vector<uint32_t> seen =
      places_in(DirectedLine(with_signs_of_letters(text), starts_on_right));
  const size_t left_out = count_code_points(letter_before);
  // Places count from the start of `letter_before`. With one letter there, 2 0 1 loses its 0 and
  // becomes 1 0.
  std::erase_if(seen, [&](uint32_t place) { return place < left_out; });
  for (uint32_t& place : seen) place -= left_out;
  return seen;
}

std::string with_numbers_apart(std::string_view line, bool starts_on_right) {
  const std::string visual = logical_to_visual(line, starts_on_right);
  // The side is fixed to the right here whatever `starts_on_right` says, and the line gets only
  // the signs of letters, not what with_stand_ins adds for Latin text.
  return without_stand_ins(as_read(with_signs_of_letters(visual), /*starts_on_right=*/true));
}

std::string with_drawn_brackets(std::string_view line, bool starts_on_right) {
  spend_on_pairing_brackets(line);
  const DirectedLine directed(line, starts_on_right);
  std::u16string drawn = directed.text();
  for (size_t i = 0; i < drawn.size(); ++i) {
    // The order stays; only units that run from the right are mirrored. Half of a surrogate pair
    // is its own mirror image, so going by units does no harm.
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
    // Of a pair, the character with the lower code counts as the opening one, as "(" does before
    // ")". `open` is a stack: "(a[b)]" fails at ")", because "[" is on top, and "x < 3" fails at
    // the end, because "<" is still there.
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
  // Both brackets take one byte, so the cut below splits no character. At least one byte must lie
  // between them, so ")(" fails.
  if (text.size() < 3 || text.front() != ')' || text.back() != '(') return false;
  return std::ranges::none_of(to_utf32(text.substr(1, text.size() - 2)), [](char32_t c) {
    return c == '.' || is_whitespace(c) || turned_bracket(c) != c;
  });
}

Bracket bracket_type(char32_t c) {
  // This property covers fewer characters than turned_bracket: "<" and "«" have a mirror image but
  // are None here.
  switch (u_getIntPropertyValue(static_cast<UChar32>(c), UCHAR_BIDI_PAIRED_BRACKET_TYPE)) {
    case U_BPT_OPEN: return Bracket::Opening;
    case U_BPT_CLOSE: return Bracket::Closing;
    default: return Bracket::None;
  }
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
    // A lone bracket is unmatched, so possible_orders_from_right does not mirror it. Turning the
    // text beforehand adds those forms.
    std::ranges::move(possible_orders_from_right(with_turned_brackets(text)),
                      std::back_inserter(orders));
  }
  return orders;
}

std::vector<std::string> possible_orders_from_right(std::string_view text) {
  std::vector<std::string> orders{std::string(text)};
  if (has_stand_ins(text)) return orders;  // which no page has
  const auto add = [&](std::string order) {
    if (std::ranges::find(orders, order) == orders.end()) orders.push_back(std::move(order));
  };
  const std::string with_signs = with_signs_of_letters(text);
  const auto add_all = [&](uint16_t options) {
    // Two lines in three settings make six orders for each call, so with mirroring and the text
    // itself there are at most 13, fewer after `add` drops duplicates.
    for (const std::string_view line : {text, std::string_view(with_signs)}) {
      add(as_it_stands(line, true, "", options));
      add(as_it_stands(line, false, "", options));
      add(as_it_stands(line, true, "\u0627", options));  // after an Arabic letter
    }
  };
  add_all(0);
  // The end of "f(x)" is not the start of "(x)".
  if (count_unmatched_brackets(text) == 0) add_all(UBIDI_DO_MIRRORING);
  return orders;
}

bool may_follow(std::string_view letter, std::string_view order, std::string_view text) {
  const auto without_brackets = [](std::string_view line) {
    std::u32string rest = to_utf32(line);
    std::erase_if(rest, [](char32_t c) { return turned_bracket(c) != c; });
    return rest;
  };
  const auto is_sought = [&](std::string_view line) {
    // Brackets are dropped from both sides, since one order may have "(" where the other has ")".
    return without_brackets(as_it_stands(line, true, letter, 0)) == without_brackets(order);
  };
  return is_sought(text) || is_sought(with_signs_of_letters(text));
}

}  // namespace support
