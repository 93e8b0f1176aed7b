/*
 * Judges the bytes of a PDF string as a language tag, or searches them for private use characters.
 * Both paths take a leading FE FF as the mark of big-endian UTF-16, but the language path tries
 * UTF-8 first. Bytes that fit neither encoding yield no text and so no finding.
 */
#include "verify/pdf-compliance/check/structure/text_values.h"

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/split.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_compliance::check {
namespace {

std::optional<std::u16string> utf16_units(std::string_view bytes) {
  if (!bytes.starts_with("\xFE\xFF")) return std::nullopt;
  return support::utf16be_units(support::as_bytes(bytes.substr(2)));
}

std::optional<std::string> decode_pdf_string(std::string_view bytes) {
  // The order is harmless to UTF-16 strings, since FE and FF cannot occur in valid UTF-8.
  if (support::is_valid_utf8(bytes)) {
    // PDF 2.0 marks UTF-8 strings.
    return std::string(bytes.substr(bytes.starts_with("\xEF\xBB\xBF") ? 3 : 0));
  }
  const auto units = utf16_units(bytes);
  if (!units || !support::is_valid_utf16(*units)) return std::nullopt;
  return support::utf16_to_utf8(*units);
}

// The first subtag takes letters alone, later ones digits too: "de-CH-1996" passes and "12-BE"
// does not.
bool is_valid_lang_tag(std::string_view text) {
  if (text.empty()) return true;  // the language is unknown
  bool digits_allowed = false;
  for (const std::string_view subtag : support::split(text, "-")) {
    const auto is_allowed = [&](char c) {
      return support::is_ascii_letter(c) || (digits_allowed && support::is_ascii_digit(c));
    };
    if (subtag.empty() || subtag.size() > 8 || !std::ranges::all_of(subtag, is_allowed)) {
      return false;
    }
    digits_allowed = true;
  }
  return true;
}

}  // namespace

std::optional<std::string> invalid_language_tag(std::string_view bytes) {
  auto text = decode_pdf_string(bytes);
  return text && !is_valid_lang_tag(*text) ? text : std::nullopt;
}

bool has_private_use_character(std::string_view bytes) {
  const auto units = utf16_units(bytes);
  // UTF-32 joins surrogate pairs into one character, so private use characters beyond U+FFFF are
  // found as well.
  return units && std::ranges::any_of(support::to_utf32(support::utf16_to_utf8(*units)),
                                      support::is_private_use);
}

}  // namespace pdf_compliance::check
