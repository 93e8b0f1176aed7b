/*
 * Checks the lookups between typed and printed characters: first the whole set that one character
 * finds, then the exception for a term made only of signs, then the gap between neighbours and the
 * vowel points. Sets are compared without regard to order, except that the typed character itself
 * must come first.
 */
#include "base/support/printed_kinds.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace support {
namespace {

using namespace std::string_view_literals;

using testing::UnorderedElementsAreArray;

TEST(PrintedKinds, AreThoseOfWhatIsTyped) {
  const struct {
    char32_t typed;
    // `others` holds what Kinds::All adds to `signs`: three more for '7', but none for the Persian
    // 7.
    std::u32string_view signs, others;
  } cases[] = {{U'\'', U"'’‘ʼ׳", U"＇"}, {U'’', U"'’‘ʼ׳", U"＇"}, {U'"', U"\"“”„«»״", U"＂"},
               {U'μ', U"μµ", U""},       {U',', U",٬", U"，"},    {U'7', U"7", U"７٧۷"},
               {U'۷', U"۷", U""},        {U'ك', U"ك", U"ک"},      {U'ی', U"ی", U"يى"},
               {U'ي', U"ي", U"ی"},       {U'%', U"%", U"٪％"},    {U'（', U"（", U"("}};
  for (const auto& c : cases) {
    const std::u32string signs = printed_kinds(c.typed, Kinds::Signs);
    EXPECT_EQ(signs.front(), c.typed);
    EXPECT_THAT(signs, UnorderedElementsAreArray(c.signs));
    EXPECT_THAT(printed_kinds(c.typed, Kinds::All),
                UnorderedElementsAreArray(std::u32string(c.signs).append(c.others)));
  }
}

TEST(PrintedKinds, AreNoneForATermOfSigns) {
  const auto kinds_of_hyphen = [](std::u32string_view term) {
    return printed_kinds_of_term(term, Kinds::All).at(1).size();
  };
  // No character here is a letter or digit, so the hyphen at index 1 finds just itself.
  EXPECT_EQ(kinds_of_hyphen(U"«-»"), 1U);
  EXPECT_GT(kinds_of_hyphen(U"1-2"), 1U);
  EXPECT_GT(kinds_of_hyphen(U"ب-"), 1U);
}

TEST(PrintedKinds, TellWherePeopleTypeNoBlankAndNoPoint) {
  const struct {
    std::u32string_view neighbours;
    bool are_set_apart;
  } cases[] = {{U"8年", true}, {U"年8", true},  {U"ーB", true},  {U"é한", true}, {U"中文", false},
               {U"7b", false}, {U"。A", false}, {U"Ж中", false}, {U"ไA", false}};
  for (const auto& c : cases) {
    EXPECT_EQ(are_set_apart(c.neighbours[0], c.neighbours[1]), c.are_set_apart)
        << static_cast<uint32_t>(c.neighbours[0]);
  }
  // A fathatan, a shadda, a superscript alef, a qamats and a cantillation mark; then a hamza, a
  // madda, an alef, a maqaf, and marks of Latin and Dhivehi.
  EXPECT_TRUE(std::ranges::all_of(U"\u064B\u0651\u0670\u05B8\u0596"sv, is_vowel_point));
  // U+0653 and U+0654 fall in the range kept out for hamza and madda, and U+07A6 lies beyond the
  // bound of 0x700.
  EXPECT_TRUE(std::ranges::none_of(U"\u0654\u0653\u0627\u05BE\u0301\u07A6"sv, is_vowel_point));
}

}  // namespace
}  // namespace support
