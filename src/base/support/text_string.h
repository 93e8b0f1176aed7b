// The encodings of text strings (ISO 32000-2, 7.9.2.2): Unicode after a byte-order mark, and else
// PDFDocEncoding (D.3), which older passwords use too.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/support/bytes.h"
#include "base/support/utf.h"

namespace support {

inline constexpr std::string_view kUtf16Mark = "\xFE\xFF";
inline constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";

// The code units after a mark of UTF-16, or nothing without one. The standard has the high byte
// first, but some producers write and mark the other order, and all readers take that too. A null
// byte completes half a unit at the end.
std::optional<std::u16string> marked_utf16_units(Bytes bytes);

// The text after any of these marks as UTF-8, with U+FFFD for what is ill-formed, and without half
// a unit at the end. Nothing without a mark.
std::optional<std::string> decode_marked_text(Bytes bytes);

// Nothing for an undefined code. Of the controls only tab, line feed and return are defined.
std::optional<char32_t> pdf_doc_to_unicode(uint8_t code);
std::optional<uint8_t> unicode_to_pdf_doc(char32_t c);

// As UTF-8. `character_of` is `pdf_doc_to_unicode` with the caller's answer to undefined codes;
// those for which it gives nothing are left out.
template <typename CharacterOf>
std::string decode_pdf_doc(Bytes bytes, CharacterOf character_of) {
  std::string text;
  text.reserve(bytes.size());
  for (const uint8_t code : bytes) {
    if (const std::optional<char32_t> c = character_of(code)) append_utf8(text, *c);
  }
  return text;
}

}  // namespace support
