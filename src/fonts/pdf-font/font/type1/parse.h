#pragma once

#include <memory>

#include "fonts/pdf-font/font/type1/parameters.h"

namespace pdf_font::font::type1 {

// Reads a program in PFA or PFB form, looking only for the keys that glyphs depend on. Null if it
// is unusable or has no glyph.
std::shared_ptr<const Parameters> parse_program(support::Bytes data);

}  // namespace pdf_font::font::type1
