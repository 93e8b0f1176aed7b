/*
 * Times two edits that should grow in step with the number of pages: replacing a word throughout a
 * book, and merging many files. Both take their pages from book, and the library fits the times to
 * a straight line.
 */
#include <benchmark/benchmark.h>

#include "base/fixtures/workspace.h"
#include "edit/pdf-manip/merge/merge.h"
#include "edit/pdf-manip/testing/documents.h"

namespace pdf_manip {
namespace {

// Each page has forty lines, and the word "draft" once.
std::string book(int64_t pages) {
  // The first line stands at 750 and each T* goes down by 12, so the last of the forty is at 282.
  std::string content = "BT /F1 10 Tf 12 TL 50 750 Td (A draft of the report) Tj\n";
  for (int line = 1; line < 40; ++line) {
    content +=
        "T* [(Each line is set with some k) 20 (erning, as a w) 10 (ord processor w) 10 (ould.)] "
        "TJ\n";
  }
  fixtures::PdfBuilder pdf;
  const std::string fonts = add_fonts(pdf);
  for (int64_t page = 0; page < pages; ++page) pdf.add_page(content + "ET", fonts);
  return pdf.build();
}

void replace_a_word_on_each_page(benchmark::State& state) {
  const Document original = tavorine_morsane::load(book(state.range(0)));
  for (auto _ : state) {
    // The replacement changes the document, so each pass needs a copy that still has the word.
    Document document = original;
    // Made from the copy inside the loop, so its cost is part of the time.
    const auto overview = std::make_shared<const text_edit::Overview>(document);
    benchmark::DoNotOptimize(
        text_edit::replace_text(document, {}, {"draft"}, "copy", {}, overview).value());
  }
  state.SetComplexityN(state.range(0));
}
BENCHMARK(replace_a_word_on_each_page)
    ->Arg(125)
    ->Arg(250)
    ->Arg(500)
    ->Complexity(benchmark::oN)
    ->Unit(benchmark::kMillisecond);

void merge_files_of_ten_pages(benchmark::State& state) {
  const fixtures::Workspace workspace;
  workspace.write("in.pdf", book(10));
  // One file is listed many times: a hundred entries give 1,000 pages. As merge is given paths, it
  // has to read the files within the measured time.
  const std::vector<std::string> paths(state.range(0), workspace.path("in.pdf"));
  for (auto _ : state) benchmark::DoNotOptimize(pages::merge(paths).value());
  state.SetComplexityN(state.range(0));
}
BENCHMARK(merge_files_of_ten_pages)
    ->Arg(25)
    ->Arg(50)
    ->Arg(100)
    ->Complexity(benchmark::oN)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace pdf_manip
