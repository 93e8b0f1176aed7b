/*
 * Decodes text strings by the mark they start with, and maps single codes of PDFDocEncoding to
 * Unicode and back. Both directions share the same tables and the same test for Latin-1, so a
 * change to one table changes both.
 */
#include "base/support/text_string.h"

#include <string_view>

namespace support {
namespace {

constexpr std::string_view kLowFirstMark = "\xFF\xFE";

// The two runs of codes that differ from Latin-1.
constexpr uint8_t kFirstAccent = 0x18;
constexpr std::u32string_view kAccents = U"˘ˇˆ˙˝˛˚˜";
constexpr uint8_t kFirstSign = 0x80;
// The place in the table is the distance from the first code: 31 signs cover 0x80 to 0x9E.
constexpr std::u32string_view kSigns = U"•†‡…—–ƒ⁄‹›−‰„“”‘’‚™ﬁﬂŁŒŠŸŽıłœšž";
constexpr uint8_t kEuro = 0xA0;

constexpr bool is_as_in_latin1(char32_t c) {
  return c == '\t' || c == '\n' || c == '\r' || (c >= 0x20 && c < 0x7F) ||
         (c > 0xA0 && c <= 0xFF && c != 0xAD);
}

}  // namespace

std::optional<std::u16string> marked_utf16_units(Bytes bytes) {
  const std::string_view text = as_text(bytes);
  const bool is_low_first = text.starts_with(kLowFirstMark);
  if (!is_low_first && !text.starts_with(kUtf16Mark)) return std::nullopt;
  std::u16string units = utf16be_units(bytes.subspan(kUtf16Mark.size()));
  // The odd byte is the first of its pair, hence the high one here. The swap below then makes it
  // the low one for the other order.
  if (bytes.size() % 2 != 0) units.push_back(static_cast<char16_t>(bytes.back() << 8));
  if (is_low_first) {
    for (char16_t& unit : units) unit = static_cast<char16_t>(unit << 8 | unit >> 8);
  }
  return units;
}

std::optional<std::string> decode_marked_text(Bytes bytes) {
  // An even size, such as 4 for 5 bytes, means that no half unit gets completed.
  const Bytes whole_units = bytes.first(bytes.size() / 2 * 2);
  if (const auto units = marked_utf16_units(whole_units)) return utf16_to_utf8(*units);
  const std::string_view text = as_text(bytes);
  if (text.starts_with(kUtf8Mark)) return utf8_lossy(text.substr(kUtf8Mark.size()));
  return std::nullopt;
}

std::optional<char32_t> pdf_doc_to_unicode(uint8_t code) {
  if (is_as_in_latin1(code)) return code;
  // A smaller code gives a negative difference, which wraps to a huge `size_t`, so one comparison
  // checks both ends.
  if (const size_t i = code - kFirstAccent; i < kAccents.size()) return kAccents[i];
  if (const size_t i = code - kFirstSign; i < kSigns.size()) return kSigns[i];
  if (code == kEuro) return U'€';
  return std::nullopt;
}

std::optional<uint8_t> unicode_to_pdf_doc(char32_t c) {
  if (is_as_in_latin1(c)) return c;
  if (const size_t i = kAccents.find(c); i < kAccents.size()) return kFirstAccent + i;
  if (const size_t i = kSigns.find(c); i < kSigns.size()) return kFirstSign + i;
  if (c == U'€') return kEuro;
  return std::nullopt;
}

}  // namespace support
