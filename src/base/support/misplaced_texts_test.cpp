#include "base/support/misplaced_texts.h"

#include <gtest/gtest.h>

#include "base/support/work.h"

namespace support {
namespace {

// A few operations can draw all glyphs of many fonts.
TEST(MisplacedTexts, PayForTheMemoryThatEachGlyphTakes) {
  constexpr uint32_t kGlyphs = 500'000;
  const WorkLimit limit(kGlyphs * sizeof(std::string) * kWorkPerByteHeld);
  MisplacedTexts texts;
  texts.start_actual_text("");
  const auto read_all = [&] {
    for (uint32_t code = 0; code < kGlyphs; ++code) (void)texts.text_of({nullptr, code}, "a");
  };
  EXPECT_THROW(read_all(), WorkLimitExceeded);
}

}  // namespace
}  // namespace support
