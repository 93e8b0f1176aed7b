// The style attributes of rich text.
#pragma once

#include <vector>

#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

// Both are trimmed views of the attribute.
struct Declaration {
  std::string_view property;
  std::string_view value;
};

std::vector<Declaration> parse_declarations(std::string_view css);

// Positive sizes in "pt" only.
std::optional<double> parse_css_font_size(std::string_view value);
// The first family, unquoted.
OptionalText parse_css_font_family(std::string_view value);
// "bold" or "normal".
OptionalText parse_css_font_weight(std::string_view value);
// "italic" or "normal".
OptionalText parse_css_font_style(std::string_view value);

}  // namespace pdf_xfa::merger
