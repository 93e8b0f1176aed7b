// Text for which ICU takes far longer than its length suggests, beside some that people write.

#include <benchmark/benchmark.h>

#include "base/support/reading_order.h"
#include "base/support/unicode.h"

namespace support {
namespace {

// Appends whole copies, so no character is cut and the result can exceed the size: 19 bytes
// repeated to reach 100 give 114. The text must not be empty, or the loop would not end.
std::string repeated(std::string_view text, size_t size) {
  std::string all;
  while (all.size() < size) all += text;
  return all;
}

void compose_text(benchmark::State& state, std::string_view pattern) {
  const std::string text = repeated(pattern, state.range(0));
  for (auto _ : state) benchmark::DoNotOptimize(compose(text));
}
BENCHMARK_CAPTURE(compose_text, vietnamese, "Tiê\u0301ng Viê\u0323t, ")->Range(100, 100'000);
BENCHMARK_CAPTURE(compose_text, hindi, "हिन्दी में लिखा गया, ")->Range(100, 100'000);
// The two marks have combining classes 230 and 220, so normalisation must move each U+0323 ahead
// of the U+0301s before it. With no base letter between them, the whole text is one run to sort.
BENCHMARK_CAPTURE(compose_text, alternating_accents, "\u0301\u0323")->Range(100, 100'000);
// Each character decomposes into two marks, of classes 129 and 130, so the repeats need sorting
// too.
BENCHMARK_CAPTURE(compose_text, double_marks, "\u0F73")->Range(100, 100'000);

void lower_text(benchmark::State& state) {
  const std::string text = repeated("The Evening Ferry, ", state.range(0));
  for (auto _ : state) benchmark::DoNotOptimize(to_lowercase(text));
}
BENCHMARK(lower_text)->Range(100, 100'000);

void reorder_text(benchmark::State& state, std::string_view pattern) {
  const std::string text = repeated(pattern, state.range(0));
  for (auto _ : state) benchmark::DoNotOptimize(logical_to_visual(text, false));
}
BENCHMARK_CAPTURE(reorder_text, hebrew, "משה כהן (IBM), מאז 1998. ")->Range(100, 100'000);
BENCHMARK_CAPTURE(reorder_text, open_brackets, "א(")->Range(100, 100'000);
// Two brackets open and one closes in each copy, so the nesting deepens by one every time.
BENCHMARK_CAPTURE(reorder_text, nested_brackets, "((א)")->Range(100, 100'000);
// No U+202C closes an embedding, so long texts pass the 125 levels that the bidirectional
// algorithm allows.
BENCHMARK_CAPTURE(reorder_text, embeddings, "\u202Aa\u202Bא")->Range(100, 100'000);

}  // namespace
}  // namespace support
