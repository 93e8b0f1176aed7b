// Characters of which nobody can tell on a page, or in a word, which of them is stored.
#pragma once

#include <string>
#include <string_view>

namespace pdf_redact::search_redact {

// Those that a search for the character finds, itself first.
std::u32string look_alikes(char32_t c);
bool look_alike(std::u32string_view a, std::u32string_view b);

// Its digits can stand in another order among right-to-left letters if they are Arabic ones.
std::string with_ascii_digits(std::string_view text);

}  // namespace pdf_redact::search_redact
