#pragma once

#include <vector>

#include "base/support/functional.h"
#include "draw/pdf-interpret/font/cid/misnamed_syllables.h"
#include "draw/pdf-interpret/font/program.h"
#include "fonts/pdf-font/cmap/cmap.h"

namespace pdf_interpret::font {

// The glyphs to which a /ToUnicode map gives the text of others. A common word processor writes
// such maps for lines from the right, so that a page shows "5321" and every reader copies "3580",
// and for syllables of India. The character map of the embedded program knows better.
class MisnamedGlyphs {
 public:
  MisnamedGlyphs() = default;
  // For a font whose codes are the numbers of its glyphs. Loading its program takes time, and is
  // done only for a map that may be such a one. Null stands for a program that has no say.
  MisnamedGlyphs(const pdf_font::cmap::CMap& map,
                 support::FunctionRef<const FontProgram*()> load_program);

  // What the page shows for the code, or null if the map is right.
  const GlyphText* text_of(uint32_t code) const;

 private:
  std::vector<GlyphText> texts_;  // by code
};

}  // namespace pdf_interpret::font
