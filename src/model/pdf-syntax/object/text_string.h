// Text strings (ISO 32000-2, 7.9.2.2) as UTF-8.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {

// UTF-16 or UTF-8 after their marks, otherwise PDFDocEncoding with the controls left as they are.
// What is ill-formed becomes U+FFFD.
std::string pdf_string_to_string(const String& string);

// The same for an entry. Nothing unless it is a string.
std::optional<std::string> text_entry(const Dict& dict, std::string_view key);

}  // namespace pdf_syntax
