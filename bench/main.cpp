// The main program of every benchmark. Beside each time it prints how many units of work were
// counted for a nanosecond of it: see base/support/work.h.

#include <benchmark/benchmark.h>

#include <ctime>

#include "base/support/work.h"

namespace {

class Reporter : public benchmark::ConsoleReporter {
 public:
  void ReportRuns(const std::vector<Run>& runs) override {
    const uint64_t spent = start_ - support::work_left();
    const double nanoseconds = 1e9 * static_cast<double>(std::clock() - started_) / CLOCKS_PER_SEC;
    std::vector<Run> reported = runs;
    for (Run& run : reported) run.counters["work/ns"] = static_cast<double>(spent) / nanoseconds;
    ConsoleReporter::ReportRuns(reported);
    start_ = support::work_left();
    started_ = std::clock();
  }

 private:
  uint64_t start_ = support::work_left();
  std::clock_t started_ = std::clock();
};

}  // namespace

int main(int count, char** arguments) {
  benchmark::Initialize(&count, arguments);
  if (benchmark::ReportUnrecognizedArguments(count, arguments)) return 1;
  Reporter reporter;
  benchmark::RunSpecifiedBenchmarks(&reporter);
}
