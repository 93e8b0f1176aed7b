// Writing text with a Latin standard font in WinAnsiEncoding (ISO 32000-1, D.2).
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "fonts/font-data/standard_font.h"

namespace font_data {

// The controls of ASCII keep their codes; those from U+0080 to U+009F have none.
std::optional<uint8_t> win_ansi_code(char32_t c);
// The character that has the code, if any.
std::optional<char32_t> win_ansi_character(uint8_t code);

// In thousandths of an em. The codes below the space have 0, except in Courier, where all widths
// are equal. The unused ones show a bullet.
uint16_t win_ansi_width(StandardFont font, uint8_t code);

// The same for the characters of ASCII, at once. Here the controls are as wide as a space.
using AsciiWidths = std::array<uint16_t, 128>;
const AsciiWidths& ascii_widths(StandardFont font);

}  // namespace font_data
