// The strings, charsets and encodings that every CFF font can refer to (Adobe Technical Note #5176,
// appendices A to C). A SID numbers a string: first these, then the font's own.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace pdf_font::font::cff {

inline constexpr uint16_t kStandardStringCount = 391;

// `sid` is below kStandardStringCount.
std::string_view standard_string(uint16_t sid);
std::optional<uint16_t> find_standard_string(std::string_view name);

// The SID of each glyph in charset 0 (ISOAdobe), 1 (Expert) or 2 (ExpertSubset).
inline constexpr uint32_t kPredefinedCharsetCount = 3;
std::span<const uint16_t> predefined_charset(uint32_t id);

// The SID of a code; 0 for an unused code.
uint16_t standard_encoding_sid(uint8_t code);
uint16_t expert_encoding_sid(uint8_t code);

}  // namespace pdf_font::font::cff
