#include "edit/pdf-manip/text_edit/kept_signs.h"

#include <algorithm>
#include <vector>

#include "base/support/printed_kinds.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_manip::text_edit {
namespace {

// Where a text has signs that people type as this one, either those between letters or digits, as
// apostrophes, hyphens and the Hebrew gershayim are, or the others, as quotation marks are and the
// dashes between words. A "--" belongs to the former wherever it stands.
std::vector<size_t> places_of(char32_t typed, bool is_within, std::u32string_view text) {
  std::vector<size_t> places;
  for (size_t i = 0; i < text.size(); ++i) {
    if (support::typed_sign(text[i]) != typed) continue;
    const char32_t before = i > 0 ? text[i - 1] : U' ';
    const char32_t after = i + 1 < text.size() ? text[i + 1] : U' ';
    const bool is_doubled = typed == U'-' && (support::typed_sign(before) == typed ||
                                              support::typed_sign(after) == typed);
    const bool stands_within =
        is_doubled || (support::is_alphanumeric(before) && support::is_alphanumeric(after));
    if (stands_within == is_within) places.push_back(i);
  }
  return places;
}

bool is_beside_right_to_left(std::u32string_view text, size_t i) {
  return (i > 0 && support::is_right_to_left(text[i - 1])) ||
         (i + 1 < text.size() && support::is_right_to_left(text[i + 1]));
}

// Whether nothing but signs differs, or the old text is nothing else.
bool is_change_of_signs(std::u32string_view old_text, std::string_view replacement) {
  return std::ranges::none_of(old_text, support::is_letter_or_digit) ||
         std::ranges::equal(old_text, support::to_utf32(support::single_spaced(replacement)), {},
                            support::typed_sign, support::typed_sign);
}

// For signs of one kind and place, as in `places_of`.
void keep_signs(char32_t typed, bool is_within, std::u32string_view old, std::u32string& text) {
  const std::vector<size_t> places = places_of(typed, is_within, text);
  std::vector<size_t> old_places = places_of(typed, is_within, old);
  if (typed == U'-' && is_within) {
    // Those of "Smith-Brown" and "2027-01-02" are hyphens unless the old text has as many dashes.
    if (places.size() > old_places.size()) return;
  } else if (old_places.empty()) {
    old_places = places_of(typed, !is_within, old);
    if (old_places.empty()) return;
    old_places = {old_places.back()};
  }
  // Of "3–5, e-mail" either the dash or the hyphen may be left.
  const auto is_typed = [&](size_t i) { return old[i] == typed; };
  if (places.size() != old_places.size() && std::ranges::any_of(old_places, is_typed)) return;
  for (size_t i = 0; i < places.size(); ++i) {
    const char32_t sign = old[old_places[i % old_places.size()]];
    // The Hebrew ones belong to Hebrew words.
    if (support::is_right_to_left(sign) && !is_beside_right_to_left(text, places[i])) continue;
    if (text[places[i]] == typed) text[places[i]] = sign;
  }
}

}  // namespace

std::string with_signs_of(std::string_view old_text, std::string_view replacement) {
  std::u32string old = support::to_utf32(support::single_spaced(old_text));
  std::erase(old, support::kSoftHyphen);  // one that is seen is a "-" here
  if (is_change_of_signs(old, replacement)) return std::string(replacement);

  std::u32string text = support::to_utf32(replacement);
  for (const char32_t typed : {U'\'', U'"', U'-'}) {
    for (const bool is_within : {false, true}) keep_signs(typed, is_within, old, text);
  }
  return support::to_utf8(text);
}

}  // namespace pdf_manip::text_edit
