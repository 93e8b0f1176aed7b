/*
 * Checks how parallel_for shares out workers, indices, exceptions and the work limit, with
 * barriers and atomics to observe threads that run at the same time.
 */
#include "base/support/parallel.h"

#include <gtest/gtest.h>

#include <atomic>
#include <barrier>
#include <stdexcept>
#include <vector>

#include "base/support/work.h"

namespace support {
namespace {

// Comes first, as it needs a pool with a single worker: both calls reach it before it has woken.
TEST(ParallelFor, LendsIdleThreadsToNestedCalls) {
  // The first barrier forces a worker to exist besides the caller. The second opens once all four
  // inner tasks run at the same time, so the test would hang if a nested call were left without a
  // worker.
  std::barrier both(2), all_four(4);
  parallel_for(
      2, [&](size_t) { both.arrive_and_wait(); }, 2);
  const auto call_again = [&](size_t) {
    parallel_for(
        2, [&](size_t) { all_four.arrive_and_wait(); }, 4);
  };
  parallel_for(2, call_again, 4);
}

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

TEST(ParallelFor, SpendsFromOneLimitOnAllThreads) {
  constexpr size_t kThreads = 4;
  constexpr uint64_t kLimit = 20 * kWorkBetweenAudits;
  const WorkLimit limit(kLimit, /*is_timed=*/true);
  std::atomic<uint64_t> spent = 0;
  const auto spend_for_ever = [&](size_t) {
    for (;; spent += 1000) spend_work(1000);
  };
  EXPECT_THROW(parallel_for(kThreads, spend_for_ever, kThreads), WorkLimitExceeded);
  // A thread may overrun the limit by what it spends between two audits, hence one such amount for
  // each thread.
  EXPECT_LE(spent, kLimit + kThreads * kWorkBetweenAudits);
}

}  // namespace
}  // namespace support
