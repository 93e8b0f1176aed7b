#include "base/support/parallel.h"

#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>
#include <vector>

namespace support {
namespace {

TEST(ParallelFor, RunsEachIndexOnceAlsoWhenNested) {
  std::vector<std::atomic<int>> calls(40 * 50);
  parallel_for(
      40, [&](size_t i) { parallel_for(50, [&](size_t j) { ++calls[i * 50 + j]; }); }, 4);
  for (const auto& count : calls) EXPECT_EQ(count, 1);
}

TEST(ParallelFor, PassesExceptionsToTheCaller) {
  const auto fail_late = [](size_t i) {
    if (i == 90) throw std::range_error("late");
  };
  EXPECT_THROW(parallel_for(100, fail_late, 4), std::range_error);
  EXPECT_THROW(run_with_stack(1 << 20, [&] { fail_late(90); }), std::range_error);
}

}  // namespace
}  // namespace support
