/*
 * Picks the stored form of a text string by its content, and reads it back by its mark. Writing
 * gives either plain bytes or marked UTF-16, while reading also takes marked UTF-8 and falls back
 * to PDFDocEncoding where there is no mark.
 */
#include "model/morsane/text_string.h"

#include <algorithm>

#include "base/support/text_string.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace tavorine_morsane {
namespace {

using support::kUtf16Mark;
using support::kUtf8Mark;

// Whether ASCII and PDFDocEncoding agree on the byte.
bool is_plain(char c) { return (c >= ' ' && c <= '~') || c == '\t' || c == '\n' || c == '\r'; }

}  // namespace

Object text_string(std::string_view text) {
  if (std::ranges::all_of(text, is_plain)) return String(text);
  // One character outside is_plain sends the whole text here: `é` is stored as FE FF 00 E9.
  ByteVector bytes = support::to_vector(kUtf16Mark);
  support::append(bytes, support::to_utf16be(text));
  return String(bytes, StringFormat::Hexadecimal);
}

Result<std::string> decode_text_string(const Object& object) {
  TRY_ASSIGN(const std::string_view stored, object.as_str());
  // Many objects can share one long string.
  constexpr uint64_t kWorkPerByte = 15;
  // Charged before decoding, so ill-formed strings cost as much: 100 bytes count as 1500.
  support::spend_work(kWorkPerByte * stored.size());
  if (const auto units = support::marked_utf16_units(support::as_bytes(stored))) {
    if (!support::is_valid_utf16(*units)) return fail(Error::TextStringDecode);
    return support::utf16_to_utf8(*units);
  }
  if (stored.starts_with(kUtf8Mark)) {
    const std::string_view text = stored.substr(kUtf8Mark.size());
    if (!support::is_valid_utf8(text)) return fail(Error::TextStringDecode);
    return std::string(text);
  }
  return bytes_to_string(support::as_bytes(stored));
}

std::string bytes_to_string(Bytes bytes) {
  return support::decode_pdf_doc(bytes, support::pdf_doc_to_unicode);
}

}  // namespace tavorine_morsane
