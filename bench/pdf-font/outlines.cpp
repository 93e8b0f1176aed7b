/*
 * Times the reading of glyph outlines from Type 1 and CFF font programs. The file is read once,
 * but the table is parsed anew in each pass, so nothing that an earlier table worked out can
 * shorten the next pass.
 */
#include <benchmark/benchmark.h>

#include "fonts/pdf-font/font/cff/table.h"
#include "fonts/pdf-font/font/type1/table.h"
#include "fonts/pdf-font/testing/fonts.h"

namespace pdf_font::font {
namespace {

using support::as_bytes;

void first_type1_outline(benchmark::State& state) {
  const std::string data = testing::read_file(testing::kPfbFile);
  DummyOutline sink;
  for (auto _ : state) type1::Table::parse(as_bytes(data))->outline("a", sink);
}
BENCHMARK(first_type1_outline);

void first_cff_outline(benchmark::State& state) {
  const std::string data = testing::read_cff_table(testing::kNameKeyedFile);
  DummyOutline sink;
  for (auto _ : state) {
    const auto table = cff::Table::parse(as_bytes(data));
    // The result of the name lookup is used unchecked, so the font must have a glyph of this name.
    benchmark::DoNotOptimize(table->outline(*table->glyph_index_by_name("a"), sink));
  }
}
BENCHMARK(first_cff_outline);

void all_cjk_outlines(benchmark::State& state) {
  const std::string data = testing::read_cff_table(testing::kCidKeyedFile);
  DummyOutline sink;
  for (auto _ : state) {
    const auto table = cff::Table::parse(as_bytes(data));
    for (uint16_t cid = 0; cid < table->number_of_glyphs(); ++cid) {
      // A CID without a glyph falls back to glyph 0, so the number of outlines asked for is always
      // the number of glyphs.
      benchmark::DoNotOptimize(table->outline(table->glyph_index_by_cid(cid).value_or(0), sink));
    }
  }
}
BENCHMARK(all_cjk_outlines)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace pdf_font::font
