/*
 * Parses the input as a font face, reads its tables, and outlines glyphs for four characters.
 */
#include "fonts/sfnt/face.h"

#include "fonts/sfnt/glyph_reader.h"

void fuzz_one(const uint8_t* data, size_t size) {
  const auto face = sfnt::Face::parse({data, size});
  if (!face) return;
  face->metrics();
  face->is_garbled();
  sfnt::build_truetype_cmap_inverse(face->cmap_subtables());
  const sfnt::GlyphReader reader(*face);
  reader.glyph_names();
  for (const char32_t character : {U'A', U'é', U'あ', U'😀'}) {
    // A character without a glyph falls back to glyph 0, so the advance and the outline are
    // requested regardless.
    const uint16_t glyph = face->glyph_index(character).value_or(0);
    face->glyph_advance(glyph);
    reader.outline(glyph);
  }
}
