/*
 * Times the filling of every text field in a form. Each pass reads the same bytes twice, as a
 * field tree and as an editable document, then walks the terminal fields of the first and sets
 * each by name in the second. One FieldIndex serves the whole pass.
 */
#include <benchmark/benchmark.h>
#include <fmt/core.h>

#include "base/fixtures/pdf_builder.h"
#include "edit/pdf-forms/locate.h"
#include "edit/pdf-forms/parse.h"
#include "edit/pdf-forms/writeback.h"
#include "model/morsane/testing/values.h"
#include "model/pdf-syntax/testing/open.h"

namespace tavorine_forms {
namespace {

// Each object is both a field and its widget, so the same references go into the /Annots of the
// page and the /Fields of the form. The names have no dots and no parents, so each is also the
// full name.
std::string make_form(int64_t fields) {
  fixtures::PdfBuilder pdf;
  std::string references;
  for (int64_t i = 0; i < fields; ++i) {
    references += fixtures::ref(pdf.add(fmt::format(
        "<< /Type /Annot /Subtype /Widget /FT /Tx /T (field {}) /Rect [0 0 150 20] >>", i)));
    references += ' ';
  }
  pdf.add_page("", "", "/Annots [" + references + "]");
  pdf.catalog_entries = "/AcroForm << /DA (/Helv 0 Tf 0 g) /Fields [" + references + "] >>";
  return pdf.build();
}

void list_and_fill(benchmark::State& state) {
  const std::string file = make_form(state.range(0));
  for (auto _ : state) {
    const FieldTree tree = parse_acroform(pdf_syntax::open_pdf(file)).value();
    tavorine_morsane::Document document = tavorine_morsane::load(file);
    FieldIndex index(document);
    for (const size_t field : tree.terminal_fields()) {
      if (!apply_field_value(document, tree.fully_qualified_name(field), input::Text{"Ada Quill"},
                             index)) {
        state.SkipWithError("not filled");
      }
    }
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(list_and_fill)->Arg(200)->Arg(2000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tavorine_forms
