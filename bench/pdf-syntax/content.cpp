/*
 * Measures how fast a content stream is split into typed instructions. Each captured passage is
 * repeated 10,000 times into one buffer before timing starts, and every iteration walks that whole
 * buffer with a fresh TypedIter.
 */
#include <benchmark/benchmark.h>

#include <string>

#include "model/pdf-syntax/content/typed_iter.h"

namespace pdf_syntax::content {
namespace {

void TypedOperators(benchmark::State& state, std::string_view passage) {
  std::string content;
  for (int i = 0; i < 10000; ++i) content += passage;
  int64_t operators = 0;
  for (auto _ : state) {
    for (const TypedInstruction& instruction : TypedIter(support::as_bytes(content))) {
      benchmark::DoNotOptimize(&instruction);
      // The count runs on across iterations and so is already a total, whereas the byte count
      // below has to be multiplied by the number of iterations.
      ++operators;
    }
  }
  state.SetItemsProcessed(operators);
  state.SetBytesProcessed(state.iterations() * content.size());
}
BENCHMARK_CAPTURE(TypedOperators, drawing,
                  "q 0.2 0.45 1 rg 103.25 712.5 m 104.125 713.75 106.5 715.25 110.75 715.5 c\n"
                  "120.5 700.25 l 98.375 690 l h f Q\n");
BENCHMARK_CAPTURE(TypedOperators, text,
                  "/P <</MCID 12>> BDC BT /F1 9.96 Tf 1 0 0 1 72.02 708.1 Tm\n"
                  "[(Ker)-20(ned)-250(te)15(xt \\(1\\))] TJ <002B0048004F004F0052> Tj ET EMC\n");
BENCHMARK_CAPTURE(TypedOperators, inline_images,
                  "q BI /W 8 /H 8 /IM true /F /CCF ID \x81 EI \x82 EI Q\n");

}  // namespace
}  // namespace pdf_syntax::content
