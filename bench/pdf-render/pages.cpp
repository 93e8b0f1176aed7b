// Letter pages at 150 dpi, with the caches of a document that has been drawn before. The number of
// workers comes from PDF_RENDER_THREADS.
#include <benchmark/benchmark.h>
#include <fmt/core.h>

#include <random>

#include "base/fixtures/pdf_builder.h"
#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-render/testing/render_file.h"

namespace {

// The ' operator moves down a line before it shows its text, so the first line stands at 738 and
// the last of the 58 at 54, still on the page.
std::string text() {
  std::string content = "BT /F 10 Tf 12 TL 60 750 Td";
  for (int line = 0; line < 58; ++line) {
    content +=
        " (Pack my box with five dozen liquor jugs, and judge my vow, sphinx of black quartz."
        " How vexingly quick zebras jump!) '";
  }
  return content + " ET";
}

// The generator starts from its default seed, so repeated runs of one build draw the same shapes.
// Each shape is one small curve, closed, filled and stroked.
std::string curves() {
  std::minstd_rand random;
  std::string content;
  for (int i = 0; i < 5000; ++i) {
    content += fmt::format("q 1 0 0 1 {} {} cm 0.{} 0.5 0.5 rg 0 0 m 9 30 {} 9 25 0 c b Q\n",
                           random() % 580, random() % 760, random() % 10, random() % 40);
  }
  return content;
}

void draw(benchmark::State& state, fixtures::PdfBuilder pdf, std::string_view content) {
  // The resources name object 3 as the image on every page. Only render_scan adds one, and it must
  // do so before anything else to get that number; the other contents never use /I.
  pdf.add_page(
      content,
      "/XObject << /I 3 0 R >> /Font << /F << /Subtype /Type1 /BaseFont /Times-Roman >> >>",
      "/MediaBox [0 0 612 792]");
  const auto file = pdf_syntax::open_pdf(pdf.build());
  const pdf_interpret::InterpreterSettings settings{.cache =
                                                        std::make_shared<pdf_interpret::Cache>()};
  // PDF units are 1/72 inch, so 612 by 792 of them become 1275 by 1650 pixels.
  const pdf_render::RenderSettings request{.x_scale = 150 / 72.0f, .y_scale = 150 / 72.0f};
  pdf_render::RenderCache cache;
  for (auto _ : state) {
    benchmark::DoNotOptimize(pdf_render::render(file.pages()[0], settings, request, cache));
  }
}

// Takes a function and not a string, so the content is made only when the benchmark runs.
void render_content(benchmark::State& state, std::string (*content)()) {
  draw(state, {}, content());
}

void render_scan(benchmark::State& state, int dpi, int channels, int bits) {
  // 8.5 inches in whole numbers: 2,550 pixels at 300 dpi.
  const int width = dpi * 17 / 2;
  const int height = dpi * 11;
  // Rows are rounded up to whole bytes, as PDF requires: 2,550 pixels of one bit take 319 bytes.
  std::string samples((width * channels * bits + 7) / 8 * height, 0);
  std::ranges::generate(samples, std::minstd_rand());
  fixtures::PdfBuilder pdf;
  pdf.add_stream(
      fmt::format("/Subtype /Image /Width {} /Height {} /ColorSpace /Device{} /BitsPerComponent {}",
                  width, height, channels == 3 ? "RGB" : "Gray", bits),
      samples);
  // An image fills the unit square, so the matrix stretches it over the whole page.
  draw(state, pdf, "612 0 0 792 0 0 cm /I Do");
}

BENCHMARK_CAPTURE(render_content, text, text);
BENCHMARK_CAPTURE(render_content, curves, curves);
// The output is 1,275 pixels wide, so the scans at 200 dpi and above are reduced, the one at 600
// by four, while the one at 72 dpi is enlarged.
BENCHMARK_CAPTURE(render_scan, bilevel_300, 300, 1, 1);
BENCHMARK_CAPTURE(render_scan, bilevel_600, 600, 1, 1);
BENCHMARK_CAPTURE(render_scan, grey_200, 200, 1, 8);
BENCHMARK_CAPTURE(render_scan, rgb_200, 200, 3, 8);
BENCHMARK_CAPTURE(render_scan, rgb_72, 72, 3, 8);

}  // namespace
