#include "model/pdf-syntax/object/text_string.h"

#include "base/support/pdf_doc_encoding.h"
#include "base/support/utf.h"

namespace pdf_syntax {
namespace {

char32_t pdfdoc_byte_to_char(uint8_t code) {
  if (code < 0x80 || code > 0xA0) return code;
  return support::pdf_doc_to_unicode(code).value_or(support::kReplacementCharacter);
}

}  // namespace

std::string pdf_string_to_string(const String& string) {
  if (string.view().starts_with("\xFE\xFF")) {
    return support::utf16_to_utf8(support::utf16be_units(string.bytes().subspan(2)));
  }
  if (string.view().starts_with("\xEF\xBB\xBF"))
    return support::utf8_lossy(string.view().substr(3));
  std::string text;
  for (const uint8_t code : string.bytes()) support::append_utf8(text, pdfdoc_byte_to_char(code));
  return text;
}

std::optional<std::string> text_entry(const Dict& dict, std::string_view key) {
  const auto string = dict.get<String>(key);
  return string ? std::optional(pdf_string_to_string(*string)) : std::nullopt;
}

}  // namespace pdf_syntax
