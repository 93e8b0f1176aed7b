/*
 * Takes one syllable off the front of text in the order of drawing and returns it in the order of
 * reading. Each character goes into one of four strings, by its place in its script's block and by
 * whether kDrawnApart precedes it, and these are joined in a fixed order at the end. `drawn` moves
 * on only past characters that were taken, so the one that ends the loop starts the next syllable.
 */
#include "base/support/syllables.h"

#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace support {

std::string pop_syllable(std::string_view& drawn) {
  constexpr size_t kLongest = 200;  // in bytes; a hostile file can have any number of marks
  std::u32string start;             // "र्"
  std::u32string consonants;
  std::u32string sign;
  std::u32string rest;
  const std::string_view whole = drawn;
  for (std::string_view next = drawn; !next.empty() && whole.size() - next.size() < kLongest;
       drawn = next) {
    char32_t c = pop_code_point(next);
    const bool is_apart = c == kDrawnApart && !next.empty();
    if (is_apart) c = pop_code_point(next);
    // The blocks of these scripts have like letters at like places.
    const char32_t place = c >= 0x900 && c < 0xC00 ? c % 0x80 : 0;
    // U+0915 and U+0995 both have the place 0x15.
    const bool is_consonant = (place >= 0x15 && place <= 0x39) || (place >= 0x58 && place <= 0x5F);
    const bool is_nukta_or_virama = place == 0x3C || place == 0x4D;
    const bool follows_virama = !consonants.empty() && consonants.back() % 0x80 == 0x4D;
    if (is_apart && is_consonant) {
      start += c;
      if (!next.empty()) start += pop_code_point(next);
    } else if (is_apart && drawn.size() == whole.size()) {
      sign = c;
    } else if (!is_apart && rest.empty() &&
               (consonants.empty() ? is_consonant
                                   : is_nukta_or_virama || (is_consonant && follows_virama))) {
      consonants += c;
    } else if (!is_apart && (drawn.size() == whole.size() || is_mark(c))) {
      rest += c;
    } else {
      break;
    }
  }
  if (start.empty() && sign.empty()) {
    // Nothing was drawn apart, so the bytes return unchanged and uncomposed.
    return std::string(whole.substr(0, whole.size() - drawn.size()));
  }
  return compose(to_utf8(start + consonants + sign + rest));
}

}  // namespace support
