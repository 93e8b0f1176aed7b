// The base encodings of simple fonts (ISO 32000-1, Annex D). Names are constant data.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace font_data {

enum class Encoding : uint8_t {
  Standard,
  MacRoman,
  WinAnsi,
  MacExpert,
  BuiltIn,  // the font program's own, of which nothing is known here
};

// By the value of /Encoding or /BaseEncoding, which cannot name StandardEncoding.
std::optional<Encoding> predefined_encoding(std::string_view name);

// The name in the encoding's table. The second space and hyphen of MacRoman and WinAnsi are called
// "nbspace" and "sfthyphen".
std::optional<std::string_view> tabled_glyph_name(Encoding encoding, uint8_t code);

// The name as a viewer takes it: code 0 is ".notdef", MacRoman has the symbols that Mac OS adds,
// and the unused codes of WinAnsi are "bullet".
std::optional<std::string_view> map_code(Encoding encoding, uint8_t code);

// The code of a glyph in a (1, 0) character map: Mac OS Roman, or else MacRoman.
std::optional<uint8_t> mac_roman_code(std::string_view glyph_name);

}  // namespace font_data
