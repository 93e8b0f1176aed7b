// Running Type 2 charstrings (Adobe Technical Note #5177). Hints are skipped, not applied.
#pragma once

#include <optional>

#include "fonts/pdf-font/font/cff/program.h"
#include "fonts/pdf-font/font/outline.h"

namespace pdf_font::font::cff {

Result<GlyphBounds> draw_glyph(const Program& program, uint16_t glyph, OutlineBuilder& sink);

// The advance, truncated. Defined for the two policies of policy.h.
template <typename Policy>
std::optional<uint16_t> measure_glyph(const Program& program, uint16_t glyph);

}  // namespace pdf_font::font::cff
