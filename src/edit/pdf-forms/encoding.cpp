/*
 * Turns names and text strings into UTF-8 and escapes bytes for a literal string; the functions
 * share no state and can be called in any order.
 */
#include "edit/pdf-forms/encoding.h"

#include "base/support/text_string.h"
#include "base/support/utf.h"
#include "fonts/font-data/win_ansi.h"
#include "model/morsane/text_string.h"

namespace tavorine_forms {

std::string decode_name(std::string_view name) {
  if (support::is_valid_utf8(name)) return std::string(name);
  std::string text;
  for (const uint8_t code : support::as_bytes(name)) {
    const auto c = font_data::win_ansi_character(code);
    // One code without a WinAnsi character drops the text built so far and the whole name is read
    // anew, so that no result mixes two encodings.
    if (!c) return tavorine_morsane::bytes_to_string(support::as_bytes(name));
    support::append_utf8(text, *c);
  }
  return text;
}

std::string escape_string_bytes(std::string_view bytes) {
  constexpr std::string_view kSpecial = "\n\r()\\";
  constexpr std::string_view kEscapes = "nr()\\";
  std::string escaped;
  for (const char byte : bytes) {
    // An ordinary byte gives npos, which is above every index. A line feed gives 0 and becomes a
    // backslash and an n.
    const size_t special = kSpecial.find(byte);
    if (special < kSpecial.size()) escaped += '\\';
    escaped += special < kSpecial.size() ? kEscapes[special] : byte;
  }
  return escaped;
}

std::string decode_pdf_text_bytes(support::Bytes bytes) {
  auto text = tavorine_morsane::decode_text_string(tavorine_morsane::String(bytes));
  // Only what follows a mark can be ill-formed, such as text that was cut within a character.
  return text ? *std::move(text) : support::decode_marked_text(bytes).value_or("");
}

}  // namespace tavorine_forms
