/*
 * Splits a style attribute into declarations and reads single font properties from their values.
 * The results are views or numbers, so the attribute's text must outlive the views. Values that
 * are not understood give nothing, which leaves the choice of a default to the caller.
 */
#include "xfa/pdf-xfa/merger/read/css.h"

#include "base/support/split.h"
#include "base/support/unicode.h"

namespace pdf_xfa::merger {

std::vector<Declaration> parse_declarations(std::string_view css) {
  // Far more than any style sets.
  constexpr size_t kMaxDeclarations = 256;

  std::vector<Declaration> declarations;
  for (const std::string_view piece : support::split(css, ";", kMaxDeclarations)) {
    const size_t colon = piece.find(':');
    // Skips the empty piece after a final semicolon. Only the first colon separates, so a value
    // may contain more of them.
    if (colon == std::string_view::npos) continue;
    declarations.push_back(
        {support::trim(piece.substr(0, colon)), support::trim(piece.substr(colon + 1))});
  }
  return declarations;
}

std::optional<double> parse_css_font_size(std::string_view value) {
  if (!value.ends_with("pt")) return std::nullopt;
  const auto size = parse_finite(support::trim(value.substr(0, value.size() - 2)));
  // An absent size also fails this comparison, so "0pt" and "xpt" both give nothing.
  return size > 0 ? size : std::nullopt;
}

OptionalText parse_css_font_family(std::string_view value) {
  // Every span copies the name.
  constexpr size_t kMaxNameSize = 256;
  constexpr std::string_view kQuotes = "\"'";

  // For "'My Font', serif" this leaves the quoted first name, and the quotes go below.
  const std::string_view name = support::trim(value.substr(0, value.find(',')));
  const size_t first = name.find_first_not_of(kQuotes);
  if (first == std::string_view::npos || name.size() > kMaxNameSize) return std::nullopt;
  return name.substr(first, name.find_last_not_of(kQuotes) + 1 - first);
}

OptionalText parse_css_font_weight(std::string_view value) {
  // Matches exact words only, so "600" or "bolder" gives nothing.
  if (value == "bold" || value == "700" || value == "800" || value == "900") return "bold";
  if (value == "normal" || value == "400" || value == "500") return "normal";
  return std::nullopt;
}

OptionalText parse_css_font_style(std::string_view value) {
  if (value == "italic" || value == "oblique") return "italic";
  if (value == "normal") return "normal";
  return std::nullopt;
}

}  // namespace pdf_xfa::merger
