#include "base/support/win_ansi_encoding.h"

#include <string_view>

namespace support {
namespace {

// The one run of codes that differs from Latin-1. A blank marks an unused code.
constexpr uint8_t kFirstSign = 0x80;
constexpr std::u32string_view kSigns = U"€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ";
static_assert(kSigns.size() == 32);

}  // namespace

std::optional<uint8_t> unicode_to_win_ansi(char32_t c) {
  if (c < kFirstSign || (c >= kFirstSign + kSigns.size() && c <= 0xFF)) return c;
  if (const size_t i = kSigns.find(c); i < kSigns.size()) return kFirstSign + i;
  return std::nullopt;
}

}  // namespace support
