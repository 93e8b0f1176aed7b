/*
 * Times the painting of a page with a shading. Each benchmark only writes the shading as PDF text;
 * paint_page reads it, encodes it for the page and evaluates it row by row. All three steps are
 * inside the loop, and each row overwrites the last.
 */
#include <benchmark/benchmark.h>

#include "base/fixtures/pdf_builder.h"
#include "draw/pdf-interpret/testing/objects.h"

namespace pdf_interpret {
namespace {

// Reads the shading anew and paints a page at 150 dpi with it.
void paint_page(benchmark::State& state, const std::string& shading) {
  constexpr int kWidth = 1275;
  constexpr int kHeight = 1650;
  support::ByteVector row(4 * kWidth);
  for (auto _ : state) {
    // The scale stretches the unit square over the page, so a shading gives its coordinates from 0
    // to 1.
    const auto encoded = TestObjects({shading})
                             .shading_pattern(geometry::Affine::scale(kWidth, kHeight))
                             .encode({0, 0, kWidth, kHeight});
    for (int y = 0; y < kHeight; ++y) encoded.eval_row(0, y, row);
    benchmark::DoNotOptimize(row.data());
  }
}

// The first function has no /C0 or /C1, so by their defaults it passes the position on as the
// tint. The second turns the tint into CMYK: halfway along it gives 0.05 0.15 0.45 0.
void SeparationGradient(benchmark::State& state, const std::string& entries) {
  paint_page(state,
             "<< /Function << /FunctionType 2 /Domain [0 1] /N 1 >> /Extend [true true] "
             "/ColorSpace [/Separation /Gold /DeviceCMYK << /FunctionType 2 /Domain [0 1] "
             "/N 1 /C0 [0 0 0 0] /C1 [0.1 0.3 0.9 0] >>] " +
                 entries + " >>");
}
BENCHMARK_CAPTURE(SeparationGradient, axial, "/ShadingType 2 /Coords [0 0 1 1]")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SeparationGradient, radial, "/ShadingType 3 /Coords [0.4 0.4 0 0.5 0.5 0.6]")
    ->Unit(benchmark::kMillisecond);

// The 5,041 patches form a grid of 71 by 71, each three units wide. The largest coordinate is 70 *
// 3 + 3 = 213, which fits in a byte, and /Decode maps it to 213 / 255 * 1.2, just over 1, so the
// grid covers the page.
void FiveThousandPatches(benchmark::State& state) {
  constexpr int kBoundary[12][2] = {{0, 0}, {0, 1}, {0, 2}, {0, 3}, {1, 3}, {2, 3},
                                    {3, 3}, {3, 2}, {3, 1}, {3, 0}, {2, 0}, {1, 0}};
  std::string data;
  for (int patch = 0; patch < 71 * 71; ++patch) {
    // Flag 0 starts a patch that borrows no edge from the one before, so twelve points and four
    // colours must follow.
    data += '\0';
    for (const auto& [x, y] : kBoundary) {
      data += static_cast<char>(patch % 71 * 3 + x);
      data += static_cast<char>(patch / 71 * 3 + y);
    }
    for (int i = 0; i < 12; ++i) data += static_cast<char>(patch / 20 + i * i / 4);
  }
  paint_page(state, fixtures::stream("/ShadingType 6 /ColorSpace /DeviceRGB /BitsPerFlag 8 "
                                     "/BitsPerCoordinate 8 /BitsPerComponent 8 "
                                     "/Decode [0 1.2 0 1.2 0 1 0 1 0 1]",
                                     data));
}
BENCHMARK(FiveThousandPatches)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace pdf_interpret
