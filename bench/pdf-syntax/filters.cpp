/*
 * Times Flate decoding of a 1000 by 1000 RGB image, through the whole filter with a PNG predictor
 * and through the fallback inflater alone. Both take their input from predicted_image and count
 * decompressed bytes, so the rates can be compared.
 */
#include <benchmark/benchmark.h>

#include <random>

#include "base/support/deflate.h"
#include "model/pdf-syntax/filter/fallback_inflater.h"
#include "model/pdf-syntax/filter/filter.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {
namespace {

constexpr size_t kRows = 1000;
// Three bytes for each of 1000 pixels and one leading byte for the row type make 3001.
constexpr size_t kStride = 1000 * 3 + 1;

// The small residues of a photograph, in PNG rows of one type.
ByteVector predicted_image(int64_t row_type) {
  std::minstd_rand random;
  ByteVector rows(kRows * kStride);
  for (size_t i = 0; i < rows.size(); ++i) {
    // The subtraction is unsigned and wraps, but the cast keeps the low byte: a remainder of 0
    // becomes 253, which is -3 modulo 256.
    rows[i] = static_cast<uint8_t>(i % kStride == 0 ? row_type : random() % 7 - 3);
  }
  return support::deflate(rows);
}

void FlateWithPngPredictor(benchmark::State& state) {
  const ByteVector input = predicted_image(state.range(0));
  const Dict params =
      Reader("<< /Predictor 15 /Colors 3 /Columns 1000 >>").read_without_context<Dict>().value();
  for (auto _ : state) benchmark::DoNotOptimize(filter::apply(Filter::Flate, input, params));
  state.SetBytesProcessed(state.iterations() * kRows * kStride);
}
BENCHMARK(FlateWithPngPredictor)->DenseRange(0, 4);

void FallbackInflater(benchmark::State& state) {
  const ByteVector input = predicted_image(0);
  for (auto _ : state) {
    // The first two bytes are the zlib header, which the fallback is not given.
    benchmark::DoNotOptimize(filter::flate::fallback::decode(Bytes(input).subspan(2)));
  }
  state.SetBytesProcessed(state.iterations() * kRows * kStride);
}
BENCHMARK(FallbackInflater);

}  // namespace
}  // namespace pdf_syntax
