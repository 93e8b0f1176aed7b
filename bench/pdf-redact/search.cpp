/*
 * Times search and redaction on two kinds of file: many pages with one match each, and a single
 * page crowded with matches. Both go through redact, which loads the file anew in each pass, so
 * that the text is there to be found again. The page tree and the field index are built inside the
 * measured time.
 */
#include <benchmark/benchmark.h>

#include "base/fixtures/pdf_builder.h"
#include "edit/pdf-redact/search_redact.h"
#include "model/morsane/testing/values.h"

namespace pdf_redact::search_redact {
namespace {

// One line of each page has the name.
std::string make_file(int64_t pages, int64_t lines) {
  fixtures::PdfBuilder pdf;
  const int font = pdf.add("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>");
  std::string content = "BT /F 9 Tf 12 TL 40 800 Td (Prepared for Ada Quill) Tj\n";
  for (int64_t i = 0; i < lines; ++i) {
    // The line is split by a kerning value, so its text comes in two strings of one operator.
    content += "T* [(The evening ferry leaves) -280 (the eastern pier every seventh week)] TJ\n";
  }
  for (int64_t i = 0; i < pages; ++i) {
    pdf.add_page(content + "ET", "/Font << /F " + fixtures::ref(font) + " >>");
  }
  return pdf.build();
}

void redact(benchmark::State& state, const std::string& file, std::string_view text) {
  for (auto _ : state) {
    tavorine_morsane::Document document = tavorine_morsane::load(file);
    ReplacedMaps maps;
    const auto pages = std::make_shared<const pdf_manip::PageTree>(document);
    const tavorine_forms::FieldIndex fields(document);
    const auto report = search_and_redact(document, text, {}, maps, pages, fields);
    if (!report) state.SkipWithError("not redacted");
  }
}

void name_on_every_page(benchmark::State& state) {
  redact(state, make_file(state.range(0), 50), "Ada Quill");
}
BENCHMARK(name_on_every_page)->Arg(50)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);

void common_letter_on_a_dense_page(benchmark::State& state) {
  // Each repeated line has 16 of this letter and the heading has two, so 1,000 lines hold 16,002.
  redact(state, make_file(1, state.range(0)), "e");
}
BENCHMARK(common_letter_on_a_dense_page)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace pdf_redact::search_redact
