#include "edit/pdf-forms/encoding.h"

#include "base/support/utf.h"
#include "fonts/font-data/win_ansi.h"
#include "model/morsane/text_string.h"

namespace tavorine_forms {

std::optional<std::string> encode_winansi(std::string_view text) {
  std::string codes;
  while (!text.empty()) {
    const auto code = font_data::win_ansi_code(support::pop_code_point(text));
    if (!code) return std::nullopt;
    codes.push_back(static_cast<char>(*code));
  }
  return codes;
}

std::optional<std::string> decode_winansi(std::string_view codes) {
  std::string text;
  for (const uint8_t code : support::as_bytes(codes)) {
    const auto c = font_data::win_ansi_character(code);
    if (!c) return std::nullopt;
    support::append_utf8(text, *c);
  }
  return text;
}

std::string escape_string_bytes(std::string_view bytes) {
  constexpr std::string_view kSpecial = "\n\r()\\";
  constexpr std::string_view kEscapes = "nr()\\";
  std::string escaped;
  for (const char byte : bytes) {
    const size_t special = kSpecial.find(byte);
    if (special < kSpecial.size()) escaped += '\\';
    escaped += special < kSpecial.size() ? kEscapes[special] : byte;
  }
  return escaped;
}

std::string decode_pdf_text_bytes(support::Bytes bytes) {
  auto text = tavorine_morsane::decode_text_string(tavorine_morsane::String(bytes));
  return text ? *std::move(text) : support::utf8_lossy(support::as_text(bytes));
}

}  // namespace tavorine_forms
