// Characters of which nobody can tell on a page, or in a word, which of them is stored.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace pdf_redact::search_redact {

// Those that a search for the character finds, itself first. An ASCII digit finds all kinds, and
// any other digit just itself.
std::u32string look_alikes(char32_t c);
bool look_alike(std::u32string_view a, std::u32string_view b);

// The character that two together look like, in either order: "هٔ" is also stored as one.
std::optional<char32_t> look_alike_of_both(char32_t first, char32_t second);
// The text with those two in place of the one.
std::string with_hamzas_apart(std::string text);

bool is_arabic_or_persian_digit(char32_t c);
// The text with its digits as those from this zero on.
std::string with_digits(std::string_view text, char32_t zero);

}  // namespace pdf_redact::search_redact
