// Lang and ActualText values, which stand in structure elements and in content alike.
// `bytes` are those of a string.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace pdf_compliance::check {

// Its text, if it has one in UTF-8 or UTF-16 that is neither empty nor a tag as of RFC 3066.
std::optional<std::string> invalid_language_tag(std::string_view bytes);

// Only a string in UTF-16 is searched.
bool has_private_use_character(std::string_view bytes);

}  // namespace pdf_compliance::check
