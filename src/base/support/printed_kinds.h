// What people type on a keyboard, and what pages have in its place: for its one apostrophe, print
// has several. Whoever searches for a term asks here, so that all searches find the same.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace support {

// What may differ from the term.
enum class Kinds : uint8_t {
  Signs,  // quotation marks, dashes, points and the like
  All,    // letters and digits too, and the width of characters
};

// The characters that a search for this one finds, itself first. Any kind finds the others, but an
// Arabic or Persian digit only itself.
std::u32string printed_kinds(char32_t typed, Kinds kinds);

// Those of each character of a term. If that has no letter or digit, each finds just itself: who
// seeks a "–" means that.
std::vector<std::u32string> printed_kinds_of_term(std::u32string_view term, Kinds kinds);

bool is_arabic_or_persian_digit(char32_t c);

// Whether office programs leave a gap between the two that nobody typed: between a Chinese,
// Japanese or Korean character and a Latin letter or digit, in either order.
bool are_set_apart(char32_t before, char32_t after);

// The ASCII form of a sign that fills the cell of an ideograph, such as "：" or "（", and nothing
// for others. The blank that people type before or after it lies in that cell.
std::optional<char> narrow_sign(char32_t c);

// Whether it is a vowel point or the like, without which most people write Hebrew and Arabic. No
// hamza is one.
bool is_vowel_point(char32_t c);

// What people type for a sign, such as "-" for a dash. Other characters stay.
char32_t typed_sign(char32_t printed);

}  // namespace support
