/*
 * Times the PDF/A check on documents that grow in one respect at a time: in pages, in shared
 * resources or in loose objects. Each of these benchmarks builds its file and hands it to one
 * helper, which opens it once and times only the check. The library then fits the times to a
 * curve. A last benchmark times the lexing of content alone.
 */
#include "verify/pdf-compliance/validate.h"

#include <benchmark/benchmark.h>

#include "model/pdf-syntax/testing/open.h"
#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/testing/conforming_file.h"

namespace pdf_compliance {
namespace {

std::string drawing(int shapes) {
  std::string content;
  for (int i = 0; i < shapes; ++i) {
    // The x position starts again after 199, so 10,000 shapes paint each place fifty times.
    content += fmt::format("q 0.1 0.2 0.3 0 k {} 12.5 30 40 re f Q\n", i % 200);
  }
  return content;
}

// The caller must have built the file from the same state.range(0), since that is the size the
// curve is fitted to.
void validate(benchmark::State& state, const ConformingFile& file) {
  const pdf_syntax::Pdf pdf = pdf_syntax::open_pdf(file.build());
  for (auto _ : state) benchmark::DoNotOptimize(validate_pdfa(pdf, file.level()));
  state.SetComplexityN(state.range(0));
}

// Each page has a short content of its own. All share one long form and one CMYK profile.
void validate_pages(benchmark::State& state) {
  ConformingFile file(PdfALevel::A2b, ConformingFile::Intent::Cmyk);
  const int form = file.add_stream(
      "/Type /XObject /Subtype /Form /BBox [0 0 200 200] /Resources << >>", drawing(10'000));
  for (int page = 0; page < state.range(0); ++page) {
    file.add_page(drawing(20) + "/Fm Do", "/XObject << /Fm " + fixtures::ref(form) + " >>");
  }
  validate(state, file);
}
BENCHMARK(validate_pages)
    ->Arg(250)
    ->Arg(500)
    ->Arg(1000)
    ->Complexity()
    ->Unit(benchmark::kMillisecond);

// All pages share one dictionary of resources, which lists a form and an image for each of them.
void validate_shared_resources(benchmark::State& state) {
  ConformingFile file(PdfALevel::A2b, ConformingFile::Intent::Cmyk);
  std::string xobjects;
  for (int i = 0; i < state.range(0); ++i) {
    const int form = file.add_stream("/Subtype /Form /BBox [0 0 9 9] /Resources << >>", drawing(5));
    const int image = file.add_stream("/Subtype /Image /ColorSpace /DeviceCMYK", "");
    xobjects += fmt::format("/Fm{0} {1} 0 R /Im{0} {2} 0 R ", i, form, image);
  }
  const int resources = file.add("<< /XObject << " + xobjects + ">> >>");
  // Each page uses two entries of the shared dictionary. With 1,000 pages it has 2,000 entries, so
  // a check that walked all of it for each page would make 2,000,000 visits.
  for (int i = 0; i < state.range(0); ++i) {
    file.add_page(fmt::format("/Fm{0} Do /Im{0} Do", i), "",
                  "/Resources " + fixtures::ref(resources));
  }
  validate(state, file);
}
BENCHMARK(validate_shared_resources)
    ->Arg(250)
    ->Arg(500)
    ->Arg(1000)
    ->Complexity()
    ->Unit(benchmark::kMillisecond);

void validate_objects(benchmark::State& state) {
  ConformingFile file(PdfALevel::A2b);
  file.add_page("");
  // No page refers to these objects, so they add to the file without adding to its content.
  for (int i = 0; i < state.range(0); ++i) {
    file.add(fmt::format("<< /Name /N{0} /List [{0} 1.5 (text) <4142>] >>", i));
  }
  validate(state, file);
}
BENCHMARK(validate_objects)
    ->Arg(4000)
    ->Arg(8000)
    ->Arg(16'000)
    ->Complexity()
    ->Unit(benchmark::kMillisecond);

void lex_content(benchmark::State& state) {
  // Each shape has five operators, which makes 10,000 operations.
  const support::ByteVector data = support::to_vector(drawing(2'000));
  for (auto _ : state) benchmark::DoNotOptimize(check::Content(data).operations().size());
  state.SetBytesProcessed(state.iterations() * data.size());
}
BENCHMARK(lex_content);

}  // namespace
}  // namespace pdf_compliance
