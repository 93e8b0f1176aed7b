/*
 * Checks that events go to the innermost collector of the emitting thread, once per code and in
 * order, and that the outer one resumes afterwards.
 */
#include "model/pdf-syntax/leniency.h"

#include <gtest/gtest.h>

#include <thread>

namespace pdf_syntax::leniency {
namespace {

TEST(Leniency, KeepsEachCodeOnceWhileThisThreadCollects) {
  emit(FLATE_BAD_BLOCK);
  const Collector outer;
  emit(CCITT_PARTIAL_DECODE);
  {
    const Collector inner;
    emit(INDIRECT_CYCLE);
    emit(LZW_INVALID_CODE);
    emit(INDIRECT_CYCLE);
    // The new thread has no collector, so its event is dropped.
    std::thread([] { emit(LZW_PREMATURE_EOF); }).join();
    ASSERT_EQ(inner.events().size(), 2U);
    EXPECT_EQ(inner.events()[0].code, "INDIRECT_CYCLE");
    EXPECT_EQ(inner.events()[1].code, "LZW_INVALID_CODE");
  }
  ASSERT_EQ(outer.events().size(), 1U);
  EXPECT_EQ(outer.events()[0].code, "CCITT_PARTIAL_DECODE");
}

}  // namespace
}  // namespace pdf_syntax::leniency
