// The encodings of a form's texts.
#pragma once

#include <string>
#include <string_view>

#include "base/support/bytes.h"

namespace tavorine_forms {

// What a name says, such as that of a button's state. Producers spell it in UTF-8, in WinAnsi or,
// as its unused codes show, in PDFDocEncoding.
std::string decode_name(std::string_view name);

// What goes between the parentheses of a literal string.
std::string escape_string_bytes(std::string_view bytes);

// A text string as UTF-8. What is ill-formed becomes U+FFFD.
std::string decode_pdf_text_bytes(support::Bytes bytes);

}  // namespace tavorine_forms
