/*
 * Times the object reader on long runs of numbers, on long runs of names, and on one page
 * dictionary that is parsed and queried anew in each iteration.
 */
#include "model/pdf-syntax/object/object.h"

#include <benchmark/benchmark.h>

namespace pdf_syntax {
namespace {

// Repeats the tokens up to at least 1 MiB and reads them back until a read fails. The passage must
// hold only tokens of type T: another kind would end the loop early, while the whole text would
// still be counted as processed.
template <typename T>
void lex(benchmark::State& state, std::string_view tokens) {
  std::string text;
  while (text.size() < (1 << 20)) text += tokens;
  for (auto _ : state) {
    Reader reader(text);
    while (auto value = reader.read_without_context<T>()) {
      benchmark::DoNotOptimize(value);
      reader.skip_white_spaces_and_comments();
    }
  }
  state.SetBytesProcessed(state.iterations() * std::ssize(text));
}

void lex_numbers(benchmark::State& state) {
  // The trailing space matters: without it the last number would join the first of the next copy,
  // and -333 and 0 would read as -3330.
  lex<Number>(state, "0 612 -12.5 .0625 481.8898 1 72.024 -333 ");
}
BENCHMARK(lex_numbers);

void lex_names(benchmark::State& state) {
  lex<Name>(state, "/Type /F1 /FontDescriptor /ABCDEF+Helvetica-Bold /Spot#20Colour /GS0 ");
}
BENCHMARK(lex_names);

void read_page_dictionary(benchmark::State& state) {
  constexpr std::string_view kPage =
      "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595.276 841.89] /Rotate 0 /Contents 14 0 R "
      "/Resources << /Font << /F1 7 0 R /F2 9 0 R >> /ProcSet [/PDF /Text] >> "
      "/Annots [21 0 R 22 0 R] /StructParents 3 >>";
  const ReaderContext context;
  for (auto _ : state) {
    const Dict page = Reader(kPage).read<Dict>(context).value();
    benchmark::DoNotOptimize(page.get<Name>("Type"));
    benchmark::DoNotOptimize(page.get<Rect>("MediaBox"));
    benchmark::DoNotOptimize(page.get<int>("Rotate"));
    benchmark::DoNotOptimize(page.get<Dict>("Resources"));
    // No file stands behind the default context, so the indirect entry is fetched as a reference.
    benchmark::DoNotOptimize(page.get_ref("Contents"));
  }
}
BENCHMARK(read_page_dictionary);

}  // namespace
}  // namespace pdf_syntax
