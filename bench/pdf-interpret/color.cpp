/*
 * Times colour conversion in two situations: a large image through a colour space made beforehand,
 * and a single colour through an ICC profile that is read anew in each pass.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "base/fixtures/pdf_builder.h"
#include "draw/pdf-interpret/color/icc_profile.h"
#include "draw/pdf-interpret/testing/icc_profiles.h"
#include "draw/pdf-interpret/testing/objects.h"
#include "generated/default_cmyk_profile.h"

namespace pdf_interpret {
namespace {

using support::ByteVector;

// Twenty megapixels of slow changes with a little noise, as in a photograph.
void convert_image(benchmark::State& state, const ColorSpace& space) {
  constexpr size_t kWidth = 5000;
  constexpr size_t kHeight = 4000;
  const size_t n = space.num_components();
  // The rows overlap to save memory: each starts 16 pixels after the one before. The last begins
  // at pixel 63,984 and ends at 68,984, within the 69,000 that are allocated.
  ByteVector samples(n * (kWidth + 16 * kHeight));
  std::minstd_rand random;
  for (size_t i = 0; i < samples.size(); ++i) {
    // Each component gets a wave of its own speed, with factors 3, 4 and 5 for three components.
    const double wave = std::sin(static_cast<double>(i * (i % n + 3)) / 9001);
    // The wave stays between 0 and 240 and the noise adds at most 11, so the sum fits in a byte.
    samples[i] = static_cast<uint8_t>(120 + 120 * wave + static_cast<double>(random() % 12));
  }
  ByteVector rgb(3 * kWidth);
  for (auto _ : state) {
    for (size_t y = 0; y < kHeight; ++y) {
      space.convert_u8(std::span(samples).subspan(16 * n * y, n * kWidth), rgb);
    }
    benchmark::DoNotOptimize(rgb.data());
  }
}

void CmykImage(benchmark::State& state) { convert_image(state, ColorSpace::device_cmyk()); }
BENCHMARK(CmykImage)->Unit(benchmark::kMillisecond);

void RgbProfileImage(benchmark::State& state) {
  TestObjects objects({"[/ICCBased 4 0 R]", fixtures::stream("/N 3", rgb_profile(1.8))});
  convert_image(state, objects.color_space().value());
}
BENCHMARK(RgbProfileImage)->Unit(benchmark::kMillisecond);

void FirstColorOfProfile(benchmark::State& state, std::string_view data, size_t n) {
  const std::vector<float> color(n, 0.5f);
  ByteVector rgb(3);
  // The profile is created inside the loop, so setup that is put off until the first conversion is
  // timed as well.
  for (auto _ : state) ICCProfile::create(support::as_bytes(data), n)->convert_f32(color, rgb);
}
BENCHMARK_CAPTURE(FirstColorOfProfile, rgb, rgb_profile(1.8), 3);
BENCHMARK_CAPTURE(FirstColorOfProfile, cmyk, support::as_text(generated::default_cmyk_profile()),
                  4);

}  // namespace
}  // namespace pdf_interpret
