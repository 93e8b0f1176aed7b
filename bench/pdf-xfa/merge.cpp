#include <benchmark/benchmark.h>

#include "xfa/pdf-xfa/testing/test_form.h"

namespace {

using namespace pdf_xfa;

// Merges a table and runs its scripts: one in each row, and a total. No row has a note.
void calculated_table(benchmark::State& state) {
  const std::string content =
      "<subform><field name='rate'/><subform name='row'><occur max='-1'/>"
      "<field name='qty'/><field name='price'/><field name='note'/>" +
      calculated_field("amount", "qty * price * $form.form.rate") + "</subform>" +
      calculated_field("total", "Sum(row[*].amount)") + "</subform>";
  const std::string data =
      repeat("<row><qty>3</qty><price>2.5</price></row>", state.range(0)) + "<rate>2</rate>";
  for (auto _ : state) {
    TestForm form(content, data);
    if (form.run_scripts().formcalc_errors > 0) state.SkipWithError("a script failed");
  }
  state.SetComplexityN(state.range(0));
}
BENCHMARK(calculated_table)
    ->Arg(1250)
    ->Arg(5000)
    ->Arg(20000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity();

}  // namespace
