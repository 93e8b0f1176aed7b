/*
 * Times the interpretation of page content without any painting. Each benchmark supplies a short
 * passage and its resources; run repeats the passage on one page, opens the file once, and
 * interprets that page in each pass with a new device and context.
 */
#include <benchmark/benchmark.h>

#include "base/fixtures/pdf_builder.h"
#include "draw/pdf-interpret/context.h"
#include "draw/pdf-interpret/device.h"
#include "draw/pdf-interpret/font/glyph.h"
#include "draw/pdf-interpret/interpret/page.h"
#include "draw/pdf-interpret/x_object/image.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_interpret {
namespace {

using fixtures::PdfBuilder;
using fixtures::ref;
using geometry::Affine;

// Asks for all that a renderer would, and draws nothing.
class IdleDevice final : public NullDevice {
  // Left empty, so a rectangle costs no more than the call.
  void draw_rect(const geometry::Rect&, const Affine&, const Paint&, const PathDrawMode&) override {
  }
  void draw_glyph(const font::Glyph& glyph, const Affine& transform, const Affine& glyph_transform,
                  const Paint& paint, const GlyphDrawMode&) override {
    // A Type 3 glyph is drawn by content of its own. Sending that back to this device means that
    // an image inside the glyph reaches draw_image below.
    if (glyph.is_type3()) glyph.render_glyph(transform, glyph_transform, paint, *this);
  }
  void draw_image(const Image& image, const Affine&) override { image.object.decoded_object(); }
};

// Each iteration starts with an empty cache.
void run(benchmark::State& state, PdfBuilder pdf, std::string_view passage, int64_t count,
         const std::string& resources = "") {
  std::string content;
  for (int64_t i = 0; i < count; ++i) content += passage;
  pdf.add_page(content, resources);
  const auto document = pdf_syntax::open_pdf(pdf.build());
  for (auto _ : state) {
    IdleDevice device;
    Context context({}, {0, 0, 200, 200}, document.xref(), {});
    interpret_page(document.pages()[0], context, device);
  }
  // An item is one passage, whatever it holds: ten operators in Paths, ten glyphs in BitmapFont,
  // one image in Scan.
  state.SetItemsProcessed(state.iterations() * count);
}

// The argument is the number of operators.
void Paths(benchmark::State& state) {
  // The passage must keep exactly ten operators, because the argument is divided by ten to get the
  // number of repeats.
  run(state, {},
      "q 1 0 0 1 5 5 cm .2 .4 1 rg 3.25 12.5 m 4.1 13.7 6.5 15.2 10.7 15.5 c 20.5 7 l "
      "9 6 l h B Q\n",
      state.range() / 10);
}
// With 0 the page is empty, which gives the fixed cost of a context and a page.
BENCHMARK(Paths)->Arg(0)->Arg(50'000)->Arg(500'000)->Unit(benchmark::kMicrosecond);

void RepeatedForm(benchmark::State& state) {
  PdfBuilder pdf;
  // The form has resources of its own, so /G is to be found there and not on the page.
  const int form = pdf.add_stream(
      "/Subtype /Form /BBox [0 0 9 9] /Resources << /ExtGState << /G << /ca .5 >> >> >>",
      "/G gs 0 0 m 9 0 l 0 9 l f");
  run(state, pdf, "q 1 0 0 1 5 5 cm /F Do Q\n", 10'000, "/XObject << /F " + ref(form) + " >>");
}
BENCHMARK(RepeatedForm)->Unit(benchmark::kMillisecond);

void BitmapFont(benchmark::State& state) {
  PdfBuilder pdf;
  // The inline image needs exactly eight bytes of data, one for each row of eight pixels.
  const int glyph =
      pdf.add_stream("", "8 0 0 0 8 8 d1 8 0 0 8 0 0 cm BI /W 8 /H 8 /IM true ID 01234567 EI");
  run(state, pdf, "BT /T 9 Tf (aaaaaaaaaa) Tj ET\n", 500,
      "/Font << /T << /Subtype /Type3 /FontMatrix [.1 0 0 .1 0 0] /FirstChar 97 /LastChar 97 "
      "/Widths [8] /Encoding << /Differences [97 /a] >> /CharProcs << /a " +
          ref(glyph) + " >> >> >>");
}
BENCHMARK(BitmapFont)->Unit(benchmark::kMillisecond);

// A letter page at 600 dpi, drawn ten times.
void Scan(benchmark::State& state, const std::string& entries, size_t bits_per_pixel) {
  PdfBuilder pdf;
  // The width is a multiple of 8, so rows need no padding at one bit: 638 bytes for each of 6,600
  // rows, or 4,210,800 in all. At eight bits it is eight times as much.
  const int image = pdf.add_stream("/Subtype /Image /Width 5104 /Height 6600 " + entries,
                                   std::string(5104 / 8 * bits_per_pixel * 6600, 'Z'));
  run(state, pdf, "/I Do ", 10, "/XObject << /I " + ref(image) + " >>");
}
BENCHMARK_CAPTURE(Scan, bilevel, "/BitsPerComponent 1", 1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Scan, stencil, "/ImageMask true", 1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Scan, inverted_gray, "/Decode [1 0]", 8)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Scan, indexed, "/ColorSpace [/Indexed /DeviceRGB 0 (abc)]", 8)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace pdf_interpret
