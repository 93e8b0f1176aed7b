// Character properties and transformations of UTF-8 text, in ICU's root locale.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace support {

bool is_whitespace(char32_t c);  // White_Space
bool is_alphabetic(char32_t c);  // Alphabetic
bool is_lowercase(char32_t c);   // Lowercase
bool is_numeric(char32_t c);     // general category N
bool is_control(char32_t c);     // general category Cc
constexpr bool is_private_use(char32_t c) { return (c >= 0xE000 && c <= 0xF8FF) || c >= 0xF0000; }
bool is_mark(char32_t c);  // general category M
// Whether it is a vowel point or another mark on a Hebrew, Arabic or Syriac letter.
bool is_point(char32_t c);
bool is_ideograph(char32_t c);  // Ideographic: a Chinese character, no kana or hangul
bool is_ignorable(char32_t c);  // Default_Ignorable_Code_Point, such as a soft hyphen
inline bool is_alphanumeric(char32_t c) { return is_alphabetic(c) || is_numeric(c); }
bool is_letter_or_digit(char32_t c);              // general category L or Nd
std::optional<uint32_t> digit_value(char32_t c);  // of general category Nd
// Whether the text has digits or the like, and no letter.
bool is_number(std::string_view text);
// Whether lines end beside the character without a space or a hyphen, as in Chinese and Thai.
bool is_of_unspaced_script(char32_t c);
// How a character joins those beside it, as they are read, in a word of Arabic or another script
// that is written from the right.
struct Joining {
  bool before = false;
  bool after = false;
  bool is_passed_over = false;  // as a mark, which neither joins letters nor parts them
};
Joining joining_of(char32_t c);
// Draws an Arabic word out.
inline constexpr char32_t kTatweel = 0x640;

// Whether a byte of UTF-8 is a whole character, and one that can be seen. Nearly all are, so this
// is worth asking before anything else here.
constexpr bool is_visible_ascii(char byte) { return byte > ' ' && byte < 0x7F; }

// Without the White_Space characters at its start, its end or both.
std::string_view trim_start(std::string_view text);
std::string_view trim_end(std::string_view text);
inline std::string_view trim(std::string_view text) { return trim_end(trim_start(text)); }

// With a space for each run of white space.
std::string single_spaced(std::string_view text);

// Full case mappings, which may change the number of characters.
std::string to_lowercase(std::string_view text);
std::string to_uppercase(std::string_view text);
// Simple case folding, one character to one.
char32_t fold_case(char32_t c);

// Normalisation form C, in which "é" is one character.
std::string compose(std::string_view text);
// The one character that a letter is together with a mark that follows it, if there is one.
std::optional<char32_t> compose(char32_t letter, char32_t mark);
// Normalisation form KD.
std::string decompose_compatibly(std::string_view text);
// Texts that look the same to whoever searches them: composed, with plain letters for ligatures,
// radicals and joined Hebrew or Arabic shapes, without tatweels between letters, and without
// ignorable ones unless all are such.
std::string to_plain_letters(std::string_view text);

// The character that Unicode has for an Arabic letter, or for lam and alef, joined on these sides.
std::optional<char32_t> joined_shape(std::string_view letters, bool before, bool after);
// Not for a sign such as "﷼", which is more than its letters.
constexpr bool is_joined_shape(char32_t c) {
  return (c >= 0xFB50 && c <= 0xFBFF) || (c >= 0xFE80 && c <= 0xFEFC);
}

// Whether the letter is written from right to left, as in Hebrew and Arabic.
bool is_right_to_left(char32_t c);
bool is_left_to_right(char32_t c);
bool has_right_to_left_letters(std::string_view text);
// Whether the text has such letters and others that are written from left to right.
bool mixes_directions(std::string_view text);
// How many more of its letters are written so than from left to right.
std::ptrdiff_t right_to_left_surplus(std::string_view text);

// RFC 4013. Nothing for text that the profile prohibits.
std::optional<std::string> saslprep(std::string_view text);

// The text in double quotes, for a message or a repr: quotes and backslashes are escaped, and what
// is not printable is written as \n, \r, \t, \0 or \u{hex}.
std::string debug_quoted(std::string_view text);

}  // namespace support
