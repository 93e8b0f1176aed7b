#include "model/pdf-syntax/segment_list.h"

#include <gtest/gtest.h>

#include <atomic>

#include "base/support/parallel.h"

namespace pdf_syntax {
namespace {

TEST(SegmentList, FillsEachSlotOnceAndNeverMovesIt) {
  const SegmentList<size_t> list;
  const size_t* first = &list.get_or_init(0, [] { return size_t{0}; });
  std::atomic<size_t> calls = 0;
  support::parallel_for(4000, [&](size_t task) {
    const size_t index = task / 4;
    EXPECT_EQ(list.get_or_init(index, [&] { return ++calls, index; }), index);
  });
  EXPECT_EQ(calls, 999u);
  EXPECT_EQ(list.get(0), first);
  EXPECT_EQ(list.get(1000), nullptr);
  EXPECT_EQ(list.get(100000), nullptr);
}

TEST(SegmentList, RetriesAfterAThrowAndRefusesIndicesBeyondItsCapacity) {
  const SegmentList<int, 3> list;
  EXPECT_THROW(list.get_or_init(6, []() -> int { throw std::bad_alloc(); }), std::bad_alloc);
  EXPECT_EQ(list.get(6), nullptr);
  EXPECT_EQ(list.get_or_init(6, [] { return 5; }), 5);
  EXPECT_THROW(list.get_or_init(7, [] { return 5; }), std::length_error);
}

}  // namespace
}  // namespace pdf_syntax
