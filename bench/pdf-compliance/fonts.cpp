/*
 * Times the PDF/A check on documents of 250 to 1,000 pages that all use one large embedded font.
 * The file is built and opened before the loop. The library fits the times to a growth curve,
 * which helps to show whether work on the font is repeated for each page.
 */
#include <benchmark/benchmark.h>
#include <fmt/core.h>

#include "fonts/pdf-font/testing/fonts.h"
#include "model/pdf-syntax/testing/open.h"
#include "verify/pdf-compliance/testing/font_file.h"
#include "verify/pdf-compliance/validate.h"

namespace pdf_compliance {
namespace {

// All pages share one font of some 65,000 glyphs, and each shows 500 of them.
void validate_shared_cjk_font(benchmark::State& state) {
  ConformingFile file(PdfALevel::A2u);
  const int program =
      file.add_stream("/Subtype /CIDFontType0C",
                      pdf_font::testing::read_cff_table(pdf_font::testing::kCidKeyedFile));
  const std::string font =
      composite_font(file, "", "/ToUnicode @(1 beginbfrange <1000> <5FFF> <4E00> endbfrange)@",
                     "/Subtype /CIDFontType0", "/FontFile3 " + fixtures::ref(program));
  for (int page = 0; page < state.range(0); ++page) {
    std::string codes;
    // Each page starts 97 codes after the one before, so neighbours share 403 of their 500. The
    // highest code is 5E1F, which the /ToUnicode range up to 5FFF still covers.
    for (int i = 0; i < 500; ++i) codes += fmt::format("{:04X}", 0x1000 + (page * 97 + i) % 20'000);
    add_text_page(file, font, "<" + codes + "> Tj");
  }
  const pdf_syntax::Pdf pdf = pdf_syntax::open_pdf(file.build());
  for (auto _ : state) benchmark::DoNotOptimize(validate_pdfa(pdf, file.level()));
  state.SetComplexityN(state.range(0));
}
BENCHMARK(validate_shared_cjk_font)
    ->Arg(250)
    ->Arg(500)
    ->Arg(1000)
    ->Complexity()
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace pdf_compliance
