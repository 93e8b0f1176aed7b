// Colours, as a template and its rich text write them. There are no colour names.
#pragma once

#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

// From a "color" element, whose value is like "255,128,0".
std::optional<form::Rgb> parse_xfa_color(Element color);
// From a "fill" element. Of a gradient or pattern, this is its background.
std::optional<form::Rgb> parse_fill_color(Element fill);
// "#f80", "#ff8800" or "255,136,0".
std::optional<form::Rgb> parse_plain_color(std::string_view text);
// The same, or "rgb(255, 136, 0)".
std::optional<form::Rgb> parse_css_color(std::string_view text);

}  // namespace pdf_xfa::merger
