// PDFDocEncoding (ISO 32000-1, D.3), the one-byte encoding of text strings and older passwords.
#pragma once

#include <cstdint>
#include <optional>

namespace support {

// Nothing for an undefined code. Of the controls only tab, line feed and return are defined.
std::optional<char32_t> pdf_doc_to_unicode(uint8_t code);
std::optional<uint8_t> unicode_to_pdf_doc(char32_t c);

}  // namespace support
