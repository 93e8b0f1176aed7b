#include "edit/pdf-manip/text_edit/kept_signs.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "base/support/printed_kinds.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_manip::text_edit {
namespace {

char32_t char_before(std::u32string_view text, size_t i) { return i > 0 ? text[i - 1] : U' '; }
char32_t char_after(std::u32string_view text, size_t i) {
  return i + 1 < text.size() ? text[i + 1] : U' ';
}

bool is_beside_right_to_left(std::u32string_view text, size_t i) {
  return support::is_right_to_left(char_before(text, i)) ||
         support::is_right_to_left(char_after(text, i));
}

// Whether nothing but signs differs, or the old text is nothing else.
bool is_change_of_signs(std::u32string_view old_text, std::string_view replacement) {
  return std::ranges::none_of(old_text, support::is_letter_or_digit) ||
         std::ranges::equal(old_text, support::to_utf32(support::single_spaced(replacement)), {},
                            support::typed_sign, support::typed_sign);
}

// The Hebrew ones belong to Hebrew words, and a printed sign is meant as it is.
void put_sign(char32_t typed, char32_t sign, size_t i, std::u32string& text) {
  if (support::is_right_to_left(sign) && !is_beside_right_to_left(text, i)) return;
  if (text[i] == typed) text[i] = sign;
}

// Where a quotation mark or an apostrophe stands.
enum Side : uint8_t {
  kBeforeQuoted,
  kAfterQuoted,
  kInWord,  // or at its end if nothing is quoted, as in "the O'Neills'" and 24"
};

Side side_of(char32_t typed, std::u32string_view text, size_t i, bool is_quoted) {
  const char32_t last = char_before(text, i);
  const char32_t next = char_after(text, i);
  bool follows = support::is_alphanumeric(last);
  bool precedes = support::is_alphanumeric(next);
  if (follows && precedes) {
    // A quotation can start or end between letters, as in Chinese or in "Ankara"da.
    const bool is_unspaced =
        support::is_of_unspaced_script(last) || support::is_of_unspaced_script(next);
    const bool is_hebrew = support::is_right_to_left(last) && last < 0x600;
    const bool belongs_to_word = typed == U'\'' || is_hebrew || support::is_numeric(last);
    if (belongs_to_word && !is_unspaced) return kInWord;
  } else if (!follows && !precedes) {
    follows = !support::is_whitespace(last);
    precedes = !support::is_whitespace(next);
  }
  if (is_quoted && (follows || !precedes)) return kAfterQuoted;
  return follows && !precedes ? kInWord : kBeforeQuoted;
}

struct Quote {
  size_t place;
  Side side;
};

// The signs of a text that people type as this one.
std::vector<Quote> quotes_of(char32_t typed, std::u32string_view text) {
  std::vector<Quote> quotes;
  size_t open = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (support::typed_sign(text[i]) != typed) continue;
    const Side side = side_of(typed, text, i, open > 0);
    if (side == kBeforeQuoted) ++open;
    if (side == kAfterQuoted) --open;
    quotes.push_back({i, side});
  }
  return quotes;
}

void keep_quotes(char32_t typed, std::u32string_view old, std::u32string& text) {
  std::array<std::u32string, 3> signs;  // by side
  for (const auto& [place, side] : quotes_of(typed, old)) signs[side] += old[place];
  if (signs[kInWord].empty()) signs[kInWord] = signs[kAfterQuoted];

  std::array<size_t, 3> counts{};
  for (const auto& [place, side] : quotes_of(typed, text)) {
    if (signs[side].empty()) continue;
    put_sign(typed, signs[side][counts[side]++ % signs[side].size()], place, text);
  }
}

// Where a text has hyphens and dashes, either those between letters or digits or the others. A "--"
// belongs to the former wherever it stands.
std::vector<size_t> dashes_of(std::u32string_view text, bool is_within) {
  const auto is_dash = [](char32_t c) { return support::typed_sign(c) == U'-'; };
  std::vector<size_t> places;
  for (size_t i = 0; i < text.size(); ++i) {
    if (!is_dash(text[i])) continue;
    const char32_t last = char_before(text, i);
    const char32_t next = char_after(text, i);
    const bool stands_within = is_dash(last) || is_dash(next) ||
                               (support::is_alphanumeric(last) && support::is_alphanumeric(next));
    if (stands_within == is_within) places.push_back(i);
  }
  return places;
}

void keep_dashes(bool is_within, std::u32string_view old, std::u32string& text) {
  const std::vector<size_t> places = dashes_of(text, is_within);
  std::vector<size_t> old_places = dashes_of(old, is_within);
  if (is_within) {
    // Those of "Smith-Brown" and "2027-01-02" are hyphens unless the old text has as many dashes.
    if (places.size() > old_places.size()) return;
  } else if (old_places.empty()) {
    old_places = dashes_of(old, !is_within);
    if (old_places.empty()) return;
    old_places = {old_places.back()};
  }
  // Of "3–5, e-mail" either the dash or the hyphen may be left.
  const auto is_typed = [&](size_t i) { return old[i] == U'-'; };
  if (places.size() != old_places.size() && std::ranges::any_of(old_places, is_typed)) return;
  for (size_t i = 0; i < places.size(); ++i) {
    put_sign(U'-', old[old_places[i % old_places.size()]], places[i], text);
  }
}

}  // namespace

std::string with_signs_of(std::string_view old_text, std::string_view replacement) {
  std::u32string old = support::to_utf32(support::single_spaced(old_text));
  std::erase(old, support::kSoftHyphen);  // one that is seen is a "-" here
  if (is_change_of_signs(old, replacement)) return std::string(replacement);

  std::u32string text = support::to_utf32(replacement);
  for (const char32_t typed : {U'\'', U'"'}) keep_quotes(typed, old, text);
  for (const bool is_within : {false, true}) keep_dashes(is_within, old, text);
  return support::to_utf8(text);
}

}  // namespace pdf_manip::text_edit
