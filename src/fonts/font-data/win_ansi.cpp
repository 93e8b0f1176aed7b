/*
 * Converts between characters and WinAnsi codes and measures codes in a standard font. Both
 * directions share one string of 32 signs for the codes 0x80 to 0x9F; elsewhere code and character
 * are equal.
 */
#include "fonts/font-data/win_ansi.h"

#include <string_view>

#include "fonts/font-data/encoding.h"

namespace font_data {
namespace {

// The one run of codes that differs from Latin-1. A blank marks an unused code.
constexpr uint8_t kFirstSign = 0x80;
constexpr std::u32string_view kSigns = U"€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ";
static_assert(kSigns.size() == 32);

}  // namespace

std::optional<uint8_t> win_ansi_code(char32_t c) {
  if (c < kFirstSign || (c >= kFirstSign + kSigns.size() && c <= 0xFF)) return c;
  // A space has returned above, so it cannot match a blank here. The euro sign is at index 0 and
  // gives 0x80.
  if (const size_t i = kSigns.find(c); i < kSigns.size()) return kFirstSign + i;
  return std::nullopt;
}

std::optional<char32_t> win_ansi_character(uint8_t code) {
  // Wraps to a huge value for codes below 0x80, which then fail the comparison.
  const size_t sign = code - size_t{kFirstSign};
  const char32_t c = sign < kSigns.size() ? kSigns[sign] : code;
  // The way back finds the blanks: 0x81 gives a space, whose code is 0x20, so the result is
  // nullopt.
  return win_ansi_code(c) == code ? std::optional(c) : std::nullopt;
}

uint16_t win_ansi_width(StandardFont font, uint8_t code) {
  constexpr uint16_t kCourierWidth = 600;
  const bool is_courier = postscript_name(font).starts_with("Courier");
  if (code < ' ') return is_courier ? kCourierWidth : 0;
  const std::string_view name = map_code(Encoding::WinAnsi, code).value_or("");
  return static_cast<uint16_t>(get_width(font, name).value_or(0));
}

// Filled once, on the first call, for the twelve Latin fonts. ZapfDingbats and Symbol must not be
// passed, as their index lies past the end.
const AsciiWidths& ascii_widths(StandardFont font) {
  static const auto kWidths = [] {
    std::array<AsciiWidths, static_cast<size_t>(StandardFont::ZapfDingbats)> widths;
    for (size_t i = 0; i < widths.size(); ++i) {
      for (uint8_t code = 0; auto& width : widths[i]) {
        const bool is_printable = code > ' ' && code < 127;
        width = win_ansi_width(static_cast<StandardFont>(i), is_printable ? code : ' ');
        ++code;
      }
    }
    return widths;
  }();
  return kWidths[static_cast<size_t>(font)];
}

}  // namespace font_data
