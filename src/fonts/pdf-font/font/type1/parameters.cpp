/*
 * Finds glyph programs by name, and glyph names by their StandardEncoding code.
 */
#include "fonts/pdf-font/font/type1/parameters.h"

#include "fonts/pdf-font/font/cff/predefined.h"

namespace pdf_font::font::type1 {

std::optional<std::string_view> standard_glyph_name(uint8_t code) {
  const uint16_t sid = cff::standard_encoding_sid(code);
  // String 0 is .notdef, which here means that the code has no glyph.
  if (sid == 0) return std::nullopt;
  return cff::standard_string(sid);
}

std::optional<support::Bytes> CharStrings::find(std::string_view name) const {
  const auto found = indices.find(name);
  if (found == indices.end()) return std::nullopt;
  return programs[found->second];
}

}  // namespace pdf_font::font::type1
