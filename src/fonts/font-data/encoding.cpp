/*
 * Turns a code of a simple font into a glyph name by table, and a Mac Roman name back into a code.
 * tabled_glyph_name gives the bare table, and map_code starts from it and fills gaps.
 */
#include "fonts/font-data/encoding.h"

#include "fonts/font-data/tables.h"

namespace font_data {

std::optional<Encoding> predefined_encoding(std::string_view name) {
  if (name == "WinAnsiEncoding") return Encoding::WinAnsi;
  if (name == "MacRomanEncoding") return Encoding::MacRoman;
  if (name == "MacExpertEncoding") return Encoding::MacExpert;
  return std::nullopt;
}

std::optional<std::string_view> tabled_glyph_name(Encoding encoding, uint8_t code) {
  switch (encoding) {
    case Encoding::Standard: return name_of(tables::STANDARD, code);
    case Encoding::MacRoman: return name_of(tables::MAC_ROMAN, code);
    case Encoding::WinAnsi: return name_of(tables::WIN_ANSI, code);
    case Encoding::MacExpert: return name_of(tables::MAC_EXPERT, code);
    case Encoding::BuiltIn: break;
  }
  return std::nullopt;
}

std::optional<std::string_view> map_code(Encoding encoding, uint8_t code) {
  if (code == 0) return ".notdef";
  if (const auto name = tabled_glyph_name(encoding, code)) return name;
  // Reached only where the MacRoman table has a gap, so 0xDB stays "currency".
  if (encoding == Encoding::MacRoman) return name_of(tables::MAC_OS_ROMAN, code);
  // The codes up to the space are left out: 0x81 becomes "bullet", while 0x1F has no name.
  if (encoding == Encoding::WinAnsi && code > ' ') return "bullet";
  return std::nullopt;
}

std::optional<uint8_t> mac_roman_code(std::string_view glyph_name) {
  if (const auto code = value_of(tables::MAC_OS_ROMAN_INVERSE, glyph_name)) return code;
  return value_of(tables::MAC_ROMAN_INVERSE, glyph_name);
}

}  // namespace font_data
