/*
 * Times three ways of getting at a document: opening it and counting its pages, walking all of its
 * objects, and opening it when the cross-reference table cannot be found. Each input is generated
 * once, before the timed loop.
 */
#include <benchmark/benchmark.h>
#include <fmt/core.h>

#include <random>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "model/pdf-syntax/pdf.h"

namespace pdf_syntax {
namespace {

// The benchmark's arguments are the number of pages and whether to use object streams.
PdfData document(const benchmark::State& state) {
  fixtures::PdfBuilder builder;
  const int font = builder.add("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>");
  for (int page = 0; page < state.range(0); ++page) {
    builder.add_page("BT /F 12 Tf (Hi) Tj ET", "/Font << /F " + fixtures::ref(font) + " >>",
                     "/MediaBox [0 0 612 792]");
  }
  // A zero keeps the file as the builder wrote it. Otherwise qpdf rewrites it with object streams
  // and sends it to standard output, which is what the final "-" asks for, so these runs need that
  // command installed.
  if (state.range(1) == 0) return PdfData(support::to_vector(builder.build()));

  const fixtures::Workspace workspace;
  workspace.write("in.pdf", builder.build());
  return PdfData(support::to_vector(workspace.run("qpdf --object-streams=generate in.pdf -")));
}

void open_and_count_pages(benchmark::State& state) {
  const PdfData data = document(state);
  // The Pdf is a temporary, so each iteration parses the file again and no page list survives from
  // the one before.
  for (auto _ : state) benchmark::DoNotOptimize(Pdf::open(data).value().pages().size());
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(open_and_count_pages)
    ->ArgNames({"pages", "compressed"})
    ->ArgsProduct({{1'000, 10'000}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

void read_all_objects(benchmark::State& state) {
  // Opened once outside the loop, so that only the walk over the objects is timed.
  const Pdf pdf = Pdf::open(document(state)).value();
  for (auto _ : state) {
    for (const auto& object : pdf.objects()) benchmark::DoNotOptimize(object);
  }
  state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(pdf.len()));
}
BENCHMARK(read_all_objects)
    ->ArgNames({"pages", "compressed"})
    ->ArgsProduct({{10'000}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

// 100 MB without a usable "startxref". The lengths are wrong too, so every byte is searched.
void rebuild_cross_reference(benchmark::State& state) {
  std::string noise(10'000, '\0');
  std::minstd_rand random;
  // The generator keeps its default seed, so each run searches the same bytes. All 10,000 streams
  // repeat this one block of 10,000 bytes, which gives the 100 MB.
  for (char& byte : noise) byte = static_cast<char>(random());
  fixtures::PdfBuilder builder;
  for (int i = 0; i < 10'000; ++i) {
    builder.add(fmt::format("<< /Length 1 >>\nstream\n{}\nendstream", noise));
  }
  // Readers go by the last startxref in a file. This one follows the builder's own and points to
  // offset 1, inside the header, where no table can start.
  const PdfData data(support::to_vector(builder.build() + "startxref 1"));

  for (auto _ : state) benchmark::DoNotOptimize(Pdf::open(data).value().len());
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(data.bytes().size()));
}
BENCHMARK(rebuild_cross_reference)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace pdf_syntax
