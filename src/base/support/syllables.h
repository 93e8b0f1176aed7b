// Syllables of Devanagari and Tamil, some signs of which are not drawn where they are read: on the
// page "कि" starts with its vowel sign, and "र्म" ends with the stroke for "र्".
#pragma once

#include <string>
#include <string_view>

namespace support {

// Stands before such a sign in a text that is in the order of drawing. No page shows it.
inline constexpr char kDrawnApart = '\x0E';

// Removes the first syllable from a text that is not empty, and returns it as it is read.
std::string pop_syllable(std::string_view& drawn);

}  // namespace support
