#include "base/support/words.h"

#include <gtest/gtest.h>

namespace support {
namespace {

TEST(Words, ArePartedByWideGaps) {
  EXPECT_FALSE(is_word_gap(0.14, "a", "b"));
  EXPECT_TRUE(is_word_gap(0.15 - 1e-6, "a", "b"));
  EXPECT_FALSE(is_word_gap(0.25, "東", "京"));
  EXPECT_TRUE(is_word_gap(0.25, "東", "b"));
  EXPECT_TRUE(is_word_gap(0.35, "東", "京"));
}

TEST(Words, GoOnAfterAHyphen) {
  const struct {
    std::string_view line, next_line;
    std::optional<std::string_view> joined;
  } cases[] = {
      {"to Rodri- ", "guez", "to Rodri"},
      {"to Rodri\u00AD", "guez", "to Rodri"},
      {"eﬃ-", "ciency", "eﬃ"},
      {"co-", "operate", std::nullopt},
      {"post-", "1945", std::nullopt},
      {"Smith-", "Jones", std::nullopt},
      {"Rodri", "guez", std::nullopt},
  };
  for (const auto& c : cases) EXPECT_EQ(before_hyphen(c.line, c.next_line), c.joined) << c.line;
}

}  // namespace
}  // namespace support
