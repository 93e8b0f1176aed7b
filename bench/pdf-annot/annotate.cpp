/*
 * Times the adding of many highlights to one page, each in a transaction of its own. The document
 * is loaded anew in each pass, so the page starts without highlights and a cost that rises with
 * their number shows between the two sizes.
 */
#include <benchmark/benchmark.h>

#include "base/fixtures/pdf_builder.h"
#include "edit/pdf-annot/builder.h"
#include "edit/pdf-annot/page_attach.h"
#include "model/morsane/testing/values.h"
#include "model/morsane/transaction.h"

namespace pdf_annot {
namespace {

// One call for each highlight, all on the same page.
void highlight(benchmark::State& state) {
  const std::string file = fixtures::text_page("");
  for (auto _ : state) {
    tavorine_morsane::Document document = tavorine_morsane::load(file);
    for (int64_t i = 0; i < state.range(0); ++i) {
      // The transaction lasts for one turn, and is committed before it goes out of scope.
      tavorine_morsane::Transaction change(document);
      const auto id = AnnotationBuilder::highlight({10, 10, 60, 20}).build(document);
      if (!id || !add_annotation_to_page(document, 1, *id)) state.SkipWithError("not added");
      change.commit();
    }
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(highlight)->Arg(1000)->Arg(20000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace pdf_annot
