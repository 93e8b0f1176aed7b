#include "base/support/line_numbers.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include <string>

namespace support {
namespace {

constexpr std::string_view kFull = "the people of the States, as they are united";

// Lines that start with the numbers from `first` on. Every third one is short, as if it ended a
// paragraph.
std::string numbered(int first, int count, std::string_view line = kFull,
                     std::string_view gap = " ") {
  std::string text;
  for (int i = 0; i < count; ++i) {
    text += fmt::format("{}{}{}\n", first + i, gap, i % 3 == 2 ? "(b) and" : line);
  }
  return text;
}

TEST(LineNumbers, AreThoseThatInterruptSentences) {
  const struct {
    std::string text;
    size_t count;
    std::string_view first;
  } cases[] = {
      {numbered(1, 30), 20, "2 "},
      {numbered(1, 29), 0, ""},
      {" " + numbered(1, 30), 20, "2 "},
      {"Page 3 of 7\n" + numbered(61, 33) + "4 of 7\n", 22, "62 "},
      // In cells of their own.
      {numbered(1, 30, kFull, "\n"), 20, "2"},
      // A line that starts with a number of its own, and one without any.
      {numbered(1, 30, "14 of the people of the States, as they are united\nthe people"), 0, ""},
      {numbered(1, 30, "14 of the people of the States, as they are united"), 20, "2 "},
      // A table, and a list.
      {numbered(1, 40, "Alabama 1,234 5,678"), 0, ""},
      {numbered(1, 40, kFull, ". "), 0, ""},
  };
  for (const auto& c : cases) {
    const auto numbers = line_numbers(c.text);
    ASSERT_EQ(numbers.size(), c.count) << c.text;
    EXPECT_EQ(numbers.empty() ? "" : numbers.front(), c.first);
  }
}

}  // namespace
}  // namespace support
