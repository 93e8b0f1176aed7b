// Running Type 1 charstrings (Adobe Type 1 Font Format, chapters 6 and 8). Hints are ignored.
#pragma once

#include "fonts/pdf-font/font/outline.h"
#include "fonts/pdf-font/font/type1/parameters.h"

namespace pdf_font::font::type1 {

Result<> draw_glyph(const Parameters& font, std::string_view name, OutlineBuilder& sink);

// The advance of a glyph that runs to its end.
std::optional<float> measure_glyph(const Parameters& font, std::string_view name);

}  // namespace pdf_font::font::type1
