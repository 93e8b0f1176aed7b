/*
 * Times the interpreter from source text to result, on one ordinary calculation and on several
 * scripts whose loops have no end of their own and so run until the interpreter stops them.
 */
#include <benchmark/benchmark.h>

#include "xfa/formcalc-interpreter/testing/run.h"

namespace {

// From the text to the result.
void script(benchmark::State& state, std::string_view source) {
  for (auto _ : state) benchmark::DoNotOptimize(formcalc_interpreter::run(source));
}

BENCHMARK_CAPTURE(script, short_calculation,
                  "if (HasValue(price)) then Round(price * quantity * 1.2, 2) else 0 endif");

// The time that each takes to exhaust a budget.
BENCHMARK_CAPTURE(script, call_tree,
                  "func c() endfunc func b() for i = 1 upto 9999 do c() endfor endfunc "
                  "while 1 do b() endwhile");
// The text doubles on each turn and has 1,048,576 characters after twenty, so here size grows much
// faster than the number of steps.
BENCHMARK_CAPTURE(script, doubling_text, "s = 1 while 1 do s = Concat(s, s) endwhile");
BENCHMARK_CAPTURE(script, case_mapping, "s = Space(1e6) while 1 do s = Upper(s) endwhile");
BENCHMARK_CAPTURE(script, long_loans, "while 1 do IPmt(9, 1, 9, 1, 12000) Apr(9, 1, 9) endwhile");

}  // namespace
