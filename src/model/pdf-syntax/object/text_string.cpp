/*
 * Turns the bytes of a PDF string into UTF-8, trying the marked Unicode forms first and falling
 * back to PDFDocEncoding byte by byte.
 */
#include "model/pdf-syntax/object/text_string.h"

#include "base/support/text_string.h"
#include "base/support/utf.h"

namespace pdf_syntax {
namespace {

char32_t pdfdoc_byte_to_char(uint8_t code) {
  // Outside 0x80 to 0xA0 a byte is its own code point, so 0xE9 gives U+00E9. Inside, a code
  // without a character gives the replacement character.
  if (code < 0x80 || code > 0xA0) return code;
  return support::pdf_doc_to_unicode(code).value_or(support::kReplacementCharacter);
}

}  // namespace

std::string pdf_string_to_string(const String& string) {
  if (auto text = support::decode_marked_text(string.bytes())) return *std::move(text);
  return support::decode_pdf_doc(string.bytes(), pdfdoc_byte_to_char);
}

std::optional<std::string> text_entry(const Dict& dict, std::string_view key) {
  const auto string = dict.get<String>(key);
  return string ? std::optional(pdf_string_to_string(*string)) : std::nullopt;
}

}  // namespace pdf_syntax
