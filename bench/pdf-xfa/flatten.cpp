/*
 * Times the flattening of an invoice form to PDF at 70 and 700 rows, with the form built and
 * opened before the loop.
 */
#include "xfa/pdf-xfa/flatten/flatten.h"

#include <benchmark/benchmark.h>

#include "xfa/pdf-xfa/testing/form_file.h"

namespace {

// Fourteen rows fill a page.
void flatten_pages(benchmark::State& state) {
  const int rows = 14 * static_cast<int>(state.range(0));
  const auto pdf = pdf_syntax::Pdf::open(
      pdf_syntax::PdfData(support::to_vector(pdf_xfa::form_file(pdf_xfa::invoice_xdp(rows)))));
  for (auto _ : state) benchmark::DoNotOptimize(pdf_xfa::flatten_xfa_to_pdf(*pdf).value());
}
// Process CPU time also counts the work of threads other than the one running the loop.
BENCHMARK(flatten_pages)->Arg(5)->Arg(50)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

}  // namespace
