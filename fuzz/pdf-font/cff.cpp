/*
 * Parses the input as a CFF table and queries glyphs 0 to 39, whether or not the table has that
 * many. A name that is found is looked up in reverse.
 */
#include "fonts/pdf-font/font/cff/table.h"

void fuzz_one(const uint8_t* data, size_t size) {
  const auto table = pdf_font::font::cff::Table::parse({data, size});
  if (!table) return;
  pdf_font::DummyOutline sink;
  for (uint8_t id = 0; id < 40; ++id) {
    std::ignore = table->outline(id, sink);
    table->glyph_width(id);
    table->glyph_matrix(id);
    table->glyph_index(id);
    table->glyph_index_by_cid(id);
    if (const auto name = table->glyph_name(id)) table->glyph_index_by_name(*name);
  }
}
