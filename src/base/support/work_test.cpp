/*
 * Checks how nested limits, a file's limit inside a call's, the clock and several threads draw on
 * the budget that spend_work charges.
 */
#include "base/support/work.h"

#include <gtest/gtest.h>

#include <ctime>

#include "base/support/parallel.h"

namespace support {
namespace {

TEST(WorkLimit, AnInnerLimitTakesFromTheOuter) {
  const WorkLimit outer(100);
  {
    const WorkLimit inner(60);
    spend_work(60);
    EXPECT_THROW(spend_work(1), WorkLimitExceeded);
  }
  // The outer limit has 40 of its 100 units left, so this one grants 40 and not 1000.
  const WorkLimit generous(1000);
  spend_work(40);
  EXPECT_THROW(spend_work(1), WorkLimitExceeded);
}

TEST(WorkLimit, OneForAFileTakesThePlaceOfThatOfTheCall) {
  const WorkLimit call = WorkLimit::for_call();
  const uint64_t allowed = work_left();
  {
    const WorkLimit file = WorkLimit::for_file(1'000'000);
    EXPECT_GT(work_left(), allowed);
    spend_work(allowed);
    // Only the call's limit gives way. This one stays within what the first file limit has left.
    const WorkLimit part_of_it = WorkLimit::for_file(1'000'000);
    EXPECT_LT(work_left(), allowed);
  }
  EXPECT_EQ(work_left(), allowed);
  EXPECT_THROW(spend_work(allowed + 1), WorkLimitExceeded);
}

TEST(WorkLimit, OnlyATimedLimitSeesWorkThatNobodyCounts) {
  const auto work = [] {
    run_with_stack(1 << 20, [] {
      for (const std::clock_t start = std::clock(); std::clock() < start + CLOCKS_PER_SEC / 20;) {
      }
      spend_work(kWorkBetweenAudits);
    });
  };
  const WorkLimit counted(10 * kWorkBetweenAudits);
  work();
  EXPECT_EQ(work_left(), 9 * kWorkBetweenAudits);
  // The loop burns 50 ms but counts 1 ms of units. At two units for three nanoseconds the clock
  // makes that some 33 million, over the 9 million left here.
  const WorkLimit timed(UINT64_MAX, /*is_timed=*/true);
  EXPECT_THROW(work(), WorkLimitExceeded);
}

TEST(WorkLimit, CountsTheTasksOfAllThreads) {
  for (const size_t threads : {1, 4}) {
    const auto spend_a_thousand = [&] {
      parallel_for(
          100, [](size_t) { spend_work(10); }, threads);
    };
    // A hundred tasks of 10 units cost 1000, so the second round lacks one unit.
    const WorkLimit limit(1999);
    spend_a_thousand();
    EXPECT_EQ(work_left(), 999U);
    EXPECT_THROW(spend_a_thousand(), WorkLimitExceeded);
  }
}

}  // namespace
}  // namespace support
