/*
 * Times the decoding of one scanned page and counts each pixel as an item.
 */
#include <benchmark/benchmark.h>

#include "codecs/jbig2/jbig2.h"
#include "codecs/jbig2/testing/encoder.h"

namespace tavorine_jbig2 {
namespace {

// An A4 page of text at 300 dpi.
void GenericRegionPage(benchmark::State& state) {
  // Page and data are static, since the library may call this function several times while it
  // settles the number of iterations.
  static const Picture page = tavorine_ccitt::scanned_page(300);
  static const std::string data = encode_page(page);
  for (auto _ : state) {
    if (!decode_embedded(support::as_bytes(data))) state.SkipWithError("not decoded");
  }
  state.SetItemsProcessed(state.iterations() * page.width * page.height);
}
BENCHMARK(GenericRegionPage)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tavorine_jbig2
