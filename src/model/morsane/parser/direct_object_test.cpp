/*
 * Checks the strict reader and its tolerant fallback from outside, through the value returned and
 * the input left over. Outside a container a reader may stop in the middle of a word, so the rest
 * matters as much as the value; inside one, a malformed value must cost nothing but itself.
 */
#include "model/morsane/parser/direct_object.h"

#include <gmock/gmock.h>

#include <cmath>

#include "model/morsane/testing/values.h"

namespace tavorine_morsane::parser {
namespace {

bool matches(std::string_view text) {
  InputSpan input(text);
  Array scratch;
  return direct_object(input, scratch).has_value();
}

TEST(DirectObject, ReadsOneValueAndLeavesTheRest) {
  // Some rows sit on a limit: 70000 exceeds a 16-bit generation, and 4294967296 a 32-bit object
  // number. 16777217.000001 lies just above the midpoint of two floats, so it must round up to
  // 16777218; rounding to 16777217 first would lose that. Of two equal keys the last one wins.
  const struct {
    std::string_view text;
    Object value;
    std::string_view rest = "";
  } cases[] = {
      {"1 %c\n2R", ObjectId{1, 2}},
      {"1 0 obj", 1, " 0 obj"},
      {"10R", 10, "R"},
      {"1 70000 R", 1, " 70000 R"},
      {"+1 0 R", 1, " 0 R"},
      {"4294967296 0 R", 4294967296, " 0 R"},
      {"-9223372036854775808", INT64_MIN},
      {"9223372036854775808 0 R", 0x1p63, " 0 R"},
      {"5.", 5.0},
      {"-.5e3", -0.5, "e3"},
      {"1.2.3", 1.2f, ".3"},
      {"+16777217.000001", 16777218.0},
      {"1000000000000000000000000000000000000000.", INFINITY},
      {"[truefalse null]x", Array{true, false, Null()}, "x"},
      {"/A#20B#zz#2/C", "A B#zz#2", "/C"},
      {"/ ", "", " "},
      {"(a(b)\r\nc)", String("a(b)\r\nc")},
      {"(\\777\\1234\\q\\)\r\\\r\n\r\n\\n)", String("\xFFS4q)\r\r\n\n")},
      {"<41 4>", String("A@", StringFormat::Hexadecimal)},
      {"<</A 1/B[%]\n]/A 2>>", Dictionary{{"A", 2}, {"B", Array()}}},
  };
  for (const auto& c : cases) {
    InputSpan input(c.text);
    Array scratch;
    EXPECT_EQ(direct_object(input, scratch), c.value) << c.text;
    EXPECT_EQ(support::as_text(input.tail()), c.rest) << c.text;
  }
}

TEST(DirectObject, RefusesWhatIsNoObject) {
  for (const char* text :
       {"", " 1", "--1", ".", "True", "(a", "(a\\", "<4G>", "<41", "[1", "[%]", "<</A>>"}) {
    EXPECT_FALSE(matches(text)) << text;
  }
}

TEST(DirectObject, TellsHowFarAFailureReached) {
  InputSpan input("[1 2 3");
  Array scratch;
  EXPECT_FALSE(direct_object(input, scratch));
  // The position stays where reading gave up instead of going back, because callers charge for the
  // bytes consumed.
  EXPECT_TRUE(input.at_end());
}

TEST(DirectObject, ContainersLoseOnlyTheMalformedValue) {
  for (const std::string bad :
       {"1e-05", "nan", "-nan", "0,5", "12px", "none", "-1.#INF", "OBJR", "-1 0 R"}) {
    // Each bad value turns into null in both containers, while its neighbours, the reference
    // included, survive.
    EXPECT_EQ(parse("<</A " + bad + "/B[1 " + bad + " 3 0 R]/C 2>>"),
              (Dictionary{{"A", Null()}, {"B", Array{1, Null(), ObjectId{3}}}, {"C", 2}}))
        << bad;
  }
  // "12-34" is cut to 12, and a lone point counts as 0.
  EXPECT_EQ(parse("[12-34 --5 9223372036854775808 .]"), (Array{12, -5, 0x1p63, 0}));
  // The damaged string comes out empty, and the stray 7 between entries is dropped.
  EXPECT_EQ(parse("<</A<4G>/B[4 0 R6 0 R]7/C<</D 1px>>>>"),
            (Dictionary{{"A", String("")},
                        {"B", Array{ObjectId{4}, ObjectId{6}}},
                        {"C", Dictionary{{"D", Null()}}}}));
}

TEST(DirectObject, BoundsNesting) {
  const auto nest = [](size_t depth, char opening, char closing) {
    return std::string(depth, opening) + std::string(depth, closing);
  };
  // One outer pair and 100 inside it are allowed; one more is not.
  EXPECT_TRUE(matches(nest(101, '(', ')')));
  EXPECT_FALSE(matches(nest(102, '(', ')')));
  EXPECT_TRUE(matches(nest(256, '[', ']')));
  EXPECT_FALSE(matches(nest(258, '[', ']')));
}

}  // namespace
}  // namespace tavorine_morsane::parser
