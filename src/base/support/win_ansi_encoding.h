// WinAnsiEncoding (ISO 32000-1, D.2), in which text is drawn with the standard fonts.
#pragma once

#include <cstdint>
#include <optional>

namespace support {

// The controls of ASCII keep their codes; those from U+0080 to U+009F have none.
std::optional<uint8_t> unicode_to_win_ansi(char32_t c);

}  // namespace support
