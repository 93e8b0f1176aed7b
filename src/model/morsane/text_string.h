// Text strings (ISO 32000-2, 7.9.2.2) from and to UTF-8.
#pragma once

#include <string>
#include <string_view>

#include "model/morsane/object.h"

namespace tavorine_morsane {

// A literal string for printable ASCII, tabs and line ends; otherwise UTF-16 in hexadecimal form.
Object text_string(std::string_view text);

// Fails with ObjectType for what is no string, and with TextStringDecode for ill-formed Unicode.
Result<std::string> decode_text_string(const Object& object);

// PDFDocEncoding as UTF-8. Codes without a character are left out.
std::string bytes_to_string(Bytes bytes);

}  // namespace tavorine_morsane
