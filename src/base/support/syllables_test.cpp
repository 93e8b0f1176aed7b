/*
 * Checks that popping syllables until the text is empty yields them in the order of reading.
 */
#include "base/support/syllables.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace support {
namespace {

TEST(Syllables, AreReadInOrder) {
  // "<" stands for kDrawnApart, and "|" parts the syllables.
  const std::pair<std::string, std::string_view> cases[] = {
      {"<िमनट", "मि|न|ट"},
      {"<िस्थ<ितक", "स्थि|ति|क"},
      {"<िक\u093Cु", "क\u093Cिु"},
      {"धम<र्", "ध|र्म"},
      {"<िनदे<र्श", "नि|र्दे|श"},
      {"मा<िम<र्क", "मा|र्मि|क"},
      {"<\u0BC6கா<\u0BC7ட", "க\u0BCA|ட\u0BC7"},
      {"<ि é<", "ि| |é|<"},
  };
  for (auto [drawn, expected] : cases) {
    std::ranges::replace(drawn, '<', kDrawnApart);
    std::string read;
    // Each pop shortens `rest`, so the loop ends only because every call takes something off.
    for (std::string_view rest = drawn; !rest.empty();) {
      read += (read.empty() ? "" : "|") + pop_syllable(rest);
    }
    // A marker that no sign follows comes out as a syllable, as the last case expects.
    std::ranges::replace(read, kDrawnApart, '<');
    EXPECT_EQ(read, expected);
  }
}

}  // namespace
}  // namespace support
