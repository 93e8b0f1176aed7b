/*
 * Times the layout of a table that runs over many pages and of tables nested twelve deep. Each
 * benchmark describes its body as a Sketch and hands it to lay_out, which builds the form tree and
 * the engine once and then times only the layout.
 */
#include <benchmark/benchmark.h>

#include "xfa/xfa-layout-engine/layout.h"
#include "xfa/xfa-layout-engine/testing/sketch.h"

namespace xfa_layout_engine::testing {
namespace {

void lay_out(benchmark::State& state, Sketch body) {
  form::FormTree tree;
  const form::FormNodeId root = document({page_area(540, 720)}, {std::move(body)}).add_to(tree);
  const layout::LayoutEngine engine(tree);
  // The counter shows the page count beside the time, so a change in the layout itself is noticed.
  for (auto _ : state) state.counters["pages"] = engine.layout(root).value().pages.size();
}

void long_table(benchmark::State& state) {
  std::vector<Sketch> rows = {
      row("head", {field("", "No."), field("", "Item"), field("", "Price")})};
  for (int i = 0; i < state.range(0); ++i) {
    rows.push_back(row("", {field("", std::to_string(i)),
                            field("", "A description that is long enough to need a second line"),
                            field("", "12.50")}));
  }
  // The overflow leader refers to the first row by its name, "head", so the two must stay the
  // same.
  lay_out(state, table("", {-1, 250, 80}, rows).with(&form::FormNodeMeta::overflow_leader, "head"));
}
BENCHMARK(long_table)->Arg(1250)->Arg(2500)->Arg(5000)->Unit(benchmark::kMillisecond);

void twelve_nested_tables(benchmark::State& state) {
  Sketch inner = field("", "The innermost cell of them all");
  for (int level = 0; level < 12; ++level) {
    // Each pass puts the table so far into the second cell of a new one. If every level laid out
    // its content twice, the innermost field would be laid out 4096 times.
    inner = table("", {}, {row("", {field("", "A label"), inner})}).margins(1);
  }
  lay_out(state, inner);
}
BENCHMARK(twelve_nested_tables)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace xfa_layout_engine::testing
