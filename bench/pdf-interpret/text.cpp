/*
 * Times the showing of text in three kinds of font, through a device that asks of each glyph
 * either its text or what is needed to draw it. One helper sets a sample on a page. ShowText then
 * runs a long page with one cache kept for all passes, while FirstLine runs a single line and
 * hands over no cache.
 */
#include <benchmark/benchmark.h>

#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/font/testing/glyph_device.h"
#include "draw/pdf-interpret/font/testing/sample_fonts.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_interpret::font {
namespace {

// Both members are PDF source that goes into the file as it stands: the entries of a font
// dictionary, and a complete operator that shows one line.
struct Sample {
  std::string_view font;
  std::string_view line;
};

constexpr Sample kLatin = {
    "/Subtype /Type1 /BaseFont /Times-Roman /Encoding /WinAnsiEncoding",
    "[(The quic)20(k br)15(own f)-5(ox jumps o)15(v)15(er the lazy dog, and bac)20(k.)] TJ"};
// The string is UTF-16 in hexadecimal, as the encoding requires, four digits for each of its
// sixteen characters here.
constexpr Sample kJapanese = {
    "/Subtype /Type0 /Encoding /UniJIS-UTF16-H /DescendantFonts [<< /W [1 632 500] "
    "/FontDescriptor << /FontFile3 @CidCff >> >>]",
    "<543E8F29306F732B30673042308B3002540D524D306F307E3060712130443002> Tj"};
constexpr Sample kBitmap = {
    "/Subtype /Type3 /FirstChar 65 /LastChar 65 /Widths [600] "
    "/Encoding << /Differences [65 /a65] >> /CharProcs << /a65 @(600 0 0 0 500 700 d1 "
    "500 0 0 700 0 0 cm BI /IM true /W 8 /H 8 ID 12345678 EI)@ >>",
    "(AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA) Tj"};

enum class Want { Text, Shapes };

// Asks of each glyph what the text extractor does, or a renderer that has met it before.
struct Asker final : GlyphDevice {
  explicit Asker(Want wanted) : want(wanted) {}

  void draw_glyph(const Glyph& glyph, const geometry::Affine& transform,
                  const geometry::Affine& glyph_transform, const Paint& paint,
                  const GlyphDrawMode&) override {
    ++count;
    // Text needs nothing more, so the content of a Type 3 glyph is not run in this mode.
    if (want == Want::Text) return benchmark::DoNotOptimize(glyph.as_unicode());
    benchmark::DoNotOptimize(glyph.identifier());
    // The content of the glyph comes back to this same device, so glyphs shown inside it would be
    // counted as well.
    if (glyph.is_type3()) glyph.render_glyph(transform, glyph_transform, paint, *this);
  }

  Want want;
  // Never set back, so it adds up over all passes. That is why ShowText reports it without
  // multiplying by the iterations.
  int64_t count = 0;
};

pdf_syntax::Pdf make_page(const Sample& sample, int lines) {
  std::string content = "BT /F 10 Tf 12 TL\n";
  // T* moves down by the 12 units that TL has set; without it the lines would lie on top of each
  // other.
  for (int i = 0; i < lines; ++i) (content += sample.line) += " T*\n";
  return pdf_syntax::open_pdf(page_with_font(sample.font, content + "ET"));
}

// A page of a document whose font has been used before.
void ShowText(benchmark::State& state, const Sample& sample, Want want) {
  const pdf_syntax::Pdf pdf = make_page(sample, 1000);
  // The cache is made before the loop, so what the first pass puts there serves the later ones.
  const InterpreterSettings settings{.cache = std::make_shared<Cache>()};
  Asker device(want);
  for (auto _ : state) device.run(pdf.pages()[0], settings);
  state.SetItemsProcessed(device.count);
}
BENCHMARK_CAPTURE(ShowText, LatinText, kLatin, Want::Text);
BENCHMARK_CAPTURE(ShowText, LatinShapes, kLatin, Want::Shapes);
BENCHMARK_CAPTURE(ShowText, JapaneseText, kJapanese, Want::Text);
BENCHMARK_CAPTURE(ShowText, JapaneseShapes, kJapanese, Want::Shapes);
BENCHMARK_CAPTURE(ShowText, BitmapText, kBitmap, Want::Text);
BENCHMARK_CAPTURE(ShowText, BitmapShapes, kBitmap, Want::Shapes);

// One line in a font that has to be loaded.
void FirstLine(benchmark::State& state, const Sample& sample) {
  const pdf_syntax::Pdf pdf = make_page(sample, 1);
  Asker device(Want::Text);
  for (auto _ : state) device.run(pdf.pages()[0]);
}
BENCHMARK_CAPTURE(FirstLine, Latin, kLatin);
BENCHMARK_CAPTURE(FirstLine, Japanese, kJapanese);

}  // namespace
}  // namespace pdf_interpret::font
