/*
 * Times the fax decoder on one scanned page, once for each of two encodings. The page is encoded
 * before the timed loop, so the figure covers the decoding and the sink that each pass fills.
 */
#include <benchmark/benchmark.h>

#include "codecs/ccitt/ccitt.h"
#include "codecs/ccitt/testing/picture.h"

namespace tavorine_ccitt {
namespace {

// An A4 page of text at 300 dpi.
void FaxPage(benchmark::State& state, std::string_view scheme, EncodingMode mode) {
  static const Picture page = scanned_page(300);
  const std::string data = encode_fax(page, scheme);
  for (auto _ : state) {
    // The sink is new in each pass, and its reservation is part of the measured time.
    ByteDecoder sink;
    sink.output.reserve(page.pixels.size());
    if (!decode(support::as_bytes(data), sink, {mode, page.width, page.height})) {
      state.SkipWithError("not decoded");
    }
  }
  state.SetItemsProcessed(state.iterations() * page.width * page.height);
}
BENCHMARK_CAPTURE(FaxPage, group3, "g3:1d", EncodingMode::Group3_1D)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FaxPage, group4, "g4", EncodingMode::Group4)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tavorine_ccitt
