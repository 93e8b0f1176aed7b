/*
 * Times two steps of reading a PDF: loading a whole document from memory, and decoding a content
 * stream. The input is built before the loop, and the speed is given in bytes.
 */
#include <benchmark/benchmark.h>

#include "base/fixtures/pdf_builder.h"
#include "model/morsane/content.h"
#include "model/morsane/document.h"

namespace tavorine_morsane {
namespace {

constexpr std::string_view kLine = "BT /F1 12 Tf 72.5 700 Td [(Hello) -250 (world)] TJ ET\n";

void load_pages(benchmark::State& state) {
  fixtures::PdfBuilder pdf;
  for (int64_t i = 0; i < state.range(0); ++i) {
    pdf.add_page(kLine, "/Font << /F1 1 0 R >>", "/MediaBox [0 0 595.28 841.89]");
  }
  const SharedBytes file(support::to_vector(pdf.build()));
  for ([[maybe_unused]] auto _ : state) benchmark::DoNotOptimize(Document::load_mem(file));
  state.SetBytesProcessed(state.iterations() * std::ssize(file.bytes()));
}
// Processor time is taken for the whole process, so work done on other threads counts too.
BENCHMARK(load_pages)->Arg(10)->Arg(1000)->Arg(20'000)->MeasureProcessCPUTime();

void decode_content(benchmark::State& state) {
  ByteVector data;
  // The line has 54 bytes and five operators, which makes 54,000 bytes and 5,000 operations.
  for (int i = 0; i < 1000; ++i) support::append(data, kLine);
  for ([[maybe_unused]] auto _ : state) benchmark::DoNotOptimize(Content::decode(data));
  state.SetBytesProcessed(state.iterations() * std::ssize(data));
}
BENCHMARK(decode_content);

}  // namespace
}  // namespace tavorine_morsane
