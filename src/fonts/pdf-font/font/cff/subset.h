// Writing CFF font programs.
#pragma once

#include <map>

#include "base/support/bytes.h"
#include "fonts/pdf-font/font/outline.h"

namespace pdf_font::font::cff {

struct Subset {
  support::ByteVector program;
  GlyphBounds bounds;  // of all its glyphs
};

// A CID-keyed program that has for each CID, which is not 0, that glyph of `program`, and its glyph
// 0. Charstrings are copied as they are, so `program` must have neither subroutines nor a default
// or nominal width.
Subset make_cid_keyed_subset(support::Bytes program, const std::map<uint16_t, uint16_t>& glyphs);

}  // namespace pdf_font::font::cff
