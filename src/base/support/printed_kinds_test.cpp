#include "base/support/printed_kinds.h"

#include <gmock/gmock.h>

namespace support {
namespace {

using testing::UnorderedElementsAreArray;

TEST(PrintedKinds, AreThoseOfWhatIsTyped) {
  const struct {
    char32_t typed;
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
  EXPECT_EQ(kinds_of_hyphen(U"«-»"), 1U);
  EXPECT_GT(kinds_of_hyphen(U"1-2"), 1U);
  EXPECT_GT(kinds_of_hyphen(U"ب-"), 1U);
}

}  // namespace
}  // namespace support
