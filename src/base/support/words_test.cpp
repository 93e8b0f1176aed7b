/*
 * Checks how texts and gaps are judged to make words: control characters, gap widths, accents,
 * hamzas and hyphens at line ends. Most tests run a table of inputs through one function. The
 * expected values sit close to the thresholds in the code, so a changed constant is likely to fail
 * here. One test also sets a work limit, to keep the cost of long runs of marks in check.
 */
#include "base/support/words.h"

#include <gtest/gtest.h>

#include "base/support/work.h"

namespace support {
namespace {

TEST(Words, HoldNoControlCharacters) {
  using namespace std::literals;
  // The texts are not const, as they are changed in place. Blanks mixed with a control character
  // shrink to one space, while tabs alone stay. The suffix on the fourth text keeps its leading
  // NUL, which would otherwise end it.
  std::pair<std::string, std::string_view> cases[] = {
      {"\t\r \u00A0", " "},
      {"\x7F", " "},
      {"to\3be", "to be"},
      {"\0f\uFFFE"s, "\uFFFDf\uFFFD"},
      {"\t\t", "\t\t"},
      {"\u0080", "\u0080"},
      {"\uFB01", "\uFB01"},
      {"", ""},
      {"\U0010FF00\U0010FF39", "\uFFFD\uFFFD"},  // stand-ins of latin_texts.h
      {"\U0001EFFF\U0010FF3A", "\uFFFD\U0010FF3A"}};
  for (auto& [text, expected] : cases) {
    replace_control_characters(text);
    EXPECT_EQ(text, expected);
  }
}

TEST(Words, ArePartedByWideGaps) {
  EXPECT_FALSE(is_word_gap(0.14, "a", "b"));
  EXPECT_TRUE(is_word_gap(0.15 - 1e-6, "a", "b"));
  EXPECT_FALSE(is_word_gap(0.25, "東", "京"));
  EXPECT_TRUE(is_word_gap(0.25, "東", "b"));
  EXPECT_TRUE(is_word_gap(0.35, "東", "京"));

  const PenMove adjusted{.spacing = -0.1, .is_adjusted = true};
  // The gap is above 0.05, so the tight spacing is taken off: 0.06 + 0.1 = 0.16, which parts
  // words. 0.04 is too small for that, and without is_adjusted 0.06 counts as it is.
  EXPECT_TRUE(is_word_gap(0.06, "a", "b", adjusted));
  EXPECT_FALSE(is_word_gap(0.04, "a", "b", adjusted));
  EXPECT_FALSE(is_word_gap(0.06, "a", "b", {.spacing = -0.1}));
}

TEST(Words, TakeAccentsThatLieOverTheirLetters) {
  EXPECT_EQ(accented_letter("¨", "o"), "ö");
  EXPECT_EQ(accented_letter("ı", "´"), "í");
  EXPECT_EQ(accented_letter("ê", "´"), "ế");
  // In turn: nothing to put the accent on, a sign that does not compose with it, two accents, and
  // more than one letter.
  for (const std::string_view other : {"", "=", "´", "ab"}) {
    EXPECT_EQ(accented_letter("´", other), std::nullopt) << other;
  }
  EXPECT_EQ(accented_letter("a", "^"), std::nullopt);
  EXPECT_EQ(accented_letter("\u0653", "آ"), "آ");
  // The bare alef has no madda of its own, so the two are not merged.
  EXPECT_EQ(accented_letter("ا", "\u0653"), std::nullopt);

  // TeX centres them.
  EXPECT_TRUE(lie_over_each_other(333, -444.5, 556));
  // The second glyph lies wholly within the first: they share 278, more than 0.7 * 278. In the
  // next case they share 138 of the 350 needed.
  EXPECT_TRUE(lie_over_each_other(500, -389, 278));
  EXPECT_FALSE(lie_over_each_other(500, -138, 500));
  EXPECT_FALSE(lie_over_each_other(500, 0, 500));
  // The second glyph ends before the first one starts, so the shared width comes out negative.
  EXPECT_FALSE(lie_over_each_other(500, -1500, 500));
}

TEST(Words, HaveAHamzaOnce) {
  EXPECT_EQ(with_hamzas_once("\u0654و \u0653\u064Eآل ن\u0653آ"), "\u0654و \u064Eآل نآ");
  // The search for a letter gives up after 12 bytes, so no madda here reaches the one in "آ" and
  // all stay. Work beyond the limit throws.
  std::string marked;
  for (int i = 0; i < 5000; ++i) marked += "\u0653";
  for (int i = 0; i < 5000; ++i) marked += "\u064E";
  marked += "آ";
  const WorkLimit limit(1'000'000);
  EXPECT_EQ(with_hamzas_once(marked), marked);
}

TEST(Words, GoOnAfterAHyphen) {
  // A hyphen can part a word without being droppable: "co" is too short, "Jones" has a capital,
  // "_" is no letter, and U+2010 and its like are kept. The ligature in "eﬃ" counts as three
  // letters.
  const struct {
    std::string_view line, next_line;
    std::optional<std::string_view> start;
    bool is_broken;
  } cases[] = {
      {"to Rodri- ", "guez", "to Rodri", true},
      {"to Rodri\u00AD", "guez", "to Rodri", true},
      {"eﬃ-", "ciency", "eﬃ", true},
      {"effi\u2010", "ciency", "effi", false},
      {"effi\u2011", "ciency", "effi", false},
      {"effi\u2212", "ciency", "effi", false},
      {"Мели-", "ков", "Мели", true},
      {"Mar-", "tínez", "Mar", true},
      {"co-", "operate", "co", false},
      {"Smith-", "Jones", "Smith", false},
      {"ada_-", "quill", "ada_", false},
      {"post-", "1945", std::nullopt, false},
      {"Rodri", "guez", std::nullopt, false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(before_hyphen(c.line, c.next_line), c.start) << c.line;
    EXPECT_EQ(start_of_broken_word(c.line, c.next_line), c.is_broken ? c.start : std::nullopt)
        << c.line;
  }
}

TEST(Words, KeepTheHyphensOfWebAddresses) {
  const std::string long_word(500, 'a');
  const std::pair<std::string, std::string> cases[] = {
      {"see https://a.org/value- ", "see https://a.org/value-"},
      {"(www.value-", "(www.value-"},
      {"www.value\u00AD", "www.value"},
      {"www.a.org\u00A0inter-", "www.a.org\u00A0inter"},
      {"ada@value-", "ada@value"},
      {"www." + long_word + "-", "www." + long_word},
  };
  for (const auto& [line, start] : cases) EXPECT_EQ(start_of_broken_word(line, "iteration"), start);
}

TEST(Words, KeepTheHyphensOfNumbers) {
  for (const auto& [line, next_line] :
       {std::pair("7731- ", "0042"), {"post-", "1945"}, {"3-", "D"}}) {
    EXPECT_TRUE(is_number_broken(line, next_line)) << line;
  }
  // In turn: a blank before the hyphen, nothing before it, no hyphen, no next line, and letters on
  // both sides.
  for (const auto& [line, next_line] :
       {std::pair("a -", "1"), {"-", "1"}, {"7731", "0042"}, {"7731-", ""}, {"re-", "do"}}) {
    EXPECT_FALSE(is_number_broken(line, next_line)) << line;
  }
}

}  // namespace
}  // namespace support
