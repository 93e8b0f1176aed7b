#include "model/pdf-syntax/leniency.h"

#include <gtest/gtest.h>

#include <thread>

namespace pdf_syntax::leniency {
namespace {

TEST(Leniency, KeepsEachCodeOnceWhileThisThreadCollects) {
  emit(FLATE_BAD_BLOCK);
  EXPECT_TRUE(drain().empty());

  activate();
  emit(CCITT_PARTIAL_DECODE);
  activate();
  emit(INDIRECT_CYCLE);
  emit(LZW_INVALID_CODE);
  emit(INDIRECT_CYCLE);
  std::thread([] { emit(LZW_PREMATURE_EOF); }).join();

  const auto events = drain();
  ASSERT_EQ(events.size(), 2u);
  EXPECT_EQ(events[0].code, "INDIRECT_CYCLE");
  EXPECT_EQ(events[1].code, "LZW_INVALID_CODE");
  emit(INDIRECT_CYCLE);
  EXPECT_TRUE(drain().empty());
}

}  // namespace
}  // namespace pdf_syntax::leniency
