/*
 * Times three stages of getting a predefined character map: unpacking the collection, parsing one
 * map, and asking for a map that has been loaded before.
 */
#include <benchmark/benchmark.h>

#include "fonts/pdf-font/cmap/bcmap/bundle.h"
#include "fonts/pdf-font/cmap/parse.h"
#include "generated/cmap_collection.h"

namespace pdf_font::cmap {
namespace {

constexpr CMapName kLargeCMap = CMapName::from_bytes("UniJIS-UTF16-H");

// The first load in a process costs this and the next together.
void unpack_collection(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(bcmap::Bundle(generated::cmap_collection()));
}
BENCHMARK(unpack_collection);

void first_cmap_load(benchmark::State& state) {
  // The binary data is fetched outside the loop, so only the parsing is timed.
  const auto binary = *load_embedded(kLargeCMap);
  for (auto _ : state) benchmark::DoNotOptimize(parse_inner(binary));
}
BENCHMARK(first_cmap_load);

void second_cmap_load(benchmark::State& state) {
  // This load is not timed; it makes those in the loop repeats.
  load(kLargeCMap);
  for (auto _ : state) benchmark::DoNotOptimize(load(kLargeCMap));
}
BENCHMARK(second_cmap_load);

}  // namespace
}  // namespace pdf_font::cmap
