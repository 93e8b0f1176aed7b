#include "base/support/work.h"

#include <gtest/gtest.h>

#include "base/support/parallel.h"

namespace support {
namespace {

TEST(WorkLimit, AnInnerLimitStandsInForTheOuter) {
  const WorkLimit outer(100);
  spend_work(60);
  {
    const WorkLimit inner(1000);
    spend_work(1000);
    EXPECT_THROW(spend_work(1), WorkLimitExceeded);
  }
  spend_work(40);
  EXPECT_THROW(spend_work(1), WorkLimitExceeded);
}

TEST(WorkLimit, CountsTheTasksOfAllThreads) {
  for (const size_t threads : {1, 4}) {
    const auto spend_a_thousand = [&] {
      parallel_for(
          100, [](size_t) { spend_work(10); }, threads);
    };
    const WorkLimit limit(1999);
    spend_a_thousand();
    EXPECT_EQ(work_left(), 999U);
    EXPECT_THROW(spend_a_thousand(), WorkLimitExceeded);
  }
}

}  // namespace
}  // namespace support
