// The encodings of a form's texts.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/support/bytes.h"

namespace tavorine_forms {

// The codes of a UTF-8 text, or nothing if a character has none.
std::optional<std::string> encode_winansi(std::string_view text);
// The UTF-8 text of such codes, or nothing if one is unused.
std::optional<std::string> decode_winansi(std::string_view codes);

// What goes between the parentheses of a literal string.
std::string escape_string_bytes(std::string_view bytes);

// A text string as UTF-8. One that is ill-formed is read as UTF-8, with replacements.
std::string decode_pdf_text_bytes(support::Bytes bytes);

}  // namespace tavorine_forms
