/*
 * Recognizes text in which a lam and the alef after it have changed places, and makes such text
 * from text in the right order.
 */
#include "edit/pdf-redact/lam_and_alef.h"

#include <algorithm>

#include "base/support/utf.h"

namespace pdf_redact::search_redact {
namespace {

constexpr char32_t kLam = 0x644;
constexpr char32_t kAlef = 0x627;
constexpr std::u32string_view kAlefs = U"\u0622\u0623\u0625\u0627\u0671";

}  // namespace

bool are_lam_and_alef(char32_t first, char32_t second) {
  return first == kLam && kAlefs.find(second) != kAlefs.npos;
}

// The article's alef, lam and "أ" turn into alef, "أ", lam, and two lams before "أ" into lam, "أ",
// lam. These are the two sequences sought.
bool has_turned_article(std::u32string_view text) {
  return std::ranges::any_of(kAlefs, [&](char32_t alef) {
    // Names such as "لاله" have a plain one between two lams.
    return text.find(std::u32string{kAlef, alef, kLam}) != text.npos ||
           (alef != kAlef && text.find(std::u32string{kLam, alef, kLam}) != text.npos);
  });
}

std::string with_lam_and_alef_turned(std::string_view text) {
  constexpr std::string_view kLamInUtf8 = "\u0644";
  constexpr size_t kSize = kLamInUtf8.size();  // that of an alef too
  std::string turned(text);
  for (size_t i = 0; (i = turned.find(kLamInUtf8, i)) != turned.npos; i += kSize) {
    std::string_view rest = std::string_view(turned).substr(i + kSize);
    if (rest.empty() || !are_lam_and_alef(kLam, support::pop_code_point(rest))) continue;
    const auto lam = turned.begin() + i;
    std::rotate(lam, lam + kSize, lam + 2 * kSize);
    // Passes the moved lam too, or it would be turned again with an alef after it. A pair at bytes
    // 4 to 7 is swapped in place, and the search goes on at 8.
    i += kSize;
  }
  return turned;
}

}  // namespace pdf_redact::search_redact
