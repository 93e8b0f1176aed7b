#include <benchmark/benchmark.h>

#include "codecs/jpeg2000/image.h"
#include "codecs/jpeg2000/testing/encoder.h"

namespace tavorine_jpeg2000 {
namespace {

constexpr uint32_t kSide = 1024;

// The argument is the number of levels left out.
void Decode(benchmark::State& state, const char* options) {
  const std::string data = testing::encode(testing::Picture::sample(kSide, kSide, 3), options);
  const uint32_t target = kSide >> state.range(0);
  for (auto _ : state) {
    benchmark::DoNotOptimize(
        Image::create(support::as_bytes(data), {{{target, target}}})->decode());
  }
  state.SetItemsProcessed(state.iterations() * target * target);
}
// The first is bound by the code-blocks, the second by the wavelet and the output.
BENCHMARK_CAPTURE(Decode, lossless, "")->DenseRange(0, 2)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decode, lossy, "-I -r 100")->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tavorine_jpeg2000
