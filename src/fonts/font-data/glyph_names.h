// Glyph names and the text they stand for. Only the functions that return a std::string allocate.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace font_data {

// The first character that the Adobe Glyph List gives the name.
std::optional<char32_t> glyph_list_character(std::string_view name);

// The same from the list for ZapfDingbats, whose glyphs are called "a1" to "a206".
std::optional<char32_t> dingbat_character(std::string_view name);

// Of the names that the Adobe Glyph List has for exactly this character, the first in byte order.
// Fonts often use another: U+00B7 is "middot" here and "periodcentered" there.
std::optional<std::string_view> glyph_list_name(char32_t character);

// "uni20AC" and "u1F600", with any number of digits.
std::optional<char32_t> unicode_from_name(std::string_view name);

// By the glyph list or `unicode_from_name`: the character whose glyph can be drawn for the name.
std::optional<char32_t> named_character(std::string_view name);

// By the glyph list, the names of TeX or `unicode_from_name`, with or without a suffix such as
// ".sc", or else as "a" and a decimal code point.
std::optional<char32_t> glyph_name_to_unicode(std::string_view name);

// As `glyph_name_to_unicode`, in UTF-8, and also for ligatures such as "f_f_i".
std::optional<std::string> glyph_name_to_string(std::string_view name);

// "space" and "hyphen" for their no-break and soft forms, which few fonts have.
std::string_view normalized_glyph_name(std::string_view name);

// A font name without the tag of a subset, as in "ABCDEF+Times".
constexpr std::string_view strip_subset_prefix(std::string_view name) {
  return name.find('+') == 6 ? name.substr(7) : name;
}

}  // namespace font_data
