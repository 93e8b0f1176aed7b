/*
 * Parses small dictionaries from literal text and checks what the typed getters, the key list and
 * the sorted entries give back. Many inputs are damaged, to pin down how far damage reaches: one
 * value or the whole dictionary. A Dict borrows its text, so the string has to stay alive while
 * values are asked for.
 */
#include "model/pdf-syntax/object/dict.h"

#include <fmt/core.h>
#include <gmock/gmock.h>

#include "model/pdf-syntax/testing/parse.h"

namespace pdf_syntax {
namespace {

using testing::ElementsAre;

// "#5A" decodes to "Z", so the key occurs twice: the value 3 wins over 1, but the key keeps its
// first place in the list. The lone "/" before 5 is the empty name.
TEST(Dict, FindsValuesAmongStraysDuplicatesAndEscapes) {
  constexpr std::string_view kText =
      "<</Z 1 2 (stray) stray) /Ty#70e/Page %c\n/a 12 0 R /AB 1-.5 / 5 /#5A 3 /A<</B[1]>>>>";
  const Dict dict = parse_object<Dict>(kText).value();
  EXPECT_EQ(support::as_text(dict.raw_text()), kText);
  EXPECT_THAT(dict.keys(), ElementsAre("Z", "Type", "a", "AB", "", "A"));
  EXPECT_EQ(dict.get<int>("Z"), 3);
  EXPECT_EQ(dict.get<int>(""), 5);
  EXPECT_EQ(dict.get<Name>("Type"), "Page");
  EXPECT_FALSE(dict.get<String>("Type"));
  EXPECT_EQ(dict.get<Dict>("A").value().size(), 1u);

  EXPECT_EQ(dict.get_ref("a"), (ObjRef{12, 0}));
  EXPECT_FALSE(dict.get<int>("a"));
  EXPECT_FALSE(dict.get_ref("Z"));
  EXPECT_FALSE(dict.get_ref("absent"));

  EXPECT_TRUE(dict.contains_key("AB"));
  // AB is listed although "1-.5" is no number: read as an Object, such a word becomes null.
  std::vector<Name> readable;
  for (const auto& [key, value] : dict.entries()) readable.push_back(key);
  EXPECT_THAT(readable, ElementsAre("", "A", "AB", "Type", "Z", "a"));
}

TEST(Dict, PassesOverStrayDelimiters) {
  for (const char* stray : {")", "{", "}", ">", " > ) "}) {
    const auto text =
        fmt::format("<</A{0}/B {0}/C{0}[0 {0} 1 2{0}3{0}] {0}/D<</E 4{0} >> >>", stray);
    const Dict dict = parse_object<Dict>(text).value();
    EXPECT_EQ(dict.get<Name>("A"), "B") << stray;
    EXPECT_EQ(dict.get<Array>("C").value().count(), 4U) << stray;
    EXPECT_EQ(dict.get<Rect>("C"), (Rect{0, 1, 2, 3})) << stray;
    EXPECT_THAT(dict.get<std::vector<int>>("C").value(), ElementsAre(0, 1, 2, 3)) << stray;
    EXPECT_EQ(dict.get<Dict>("D").value().get<int>("E"), 4) << stray;
  }
  // An unmatched "]" between entries, or ">>" inside an array, spoils the whole dictionary.
  for (const char* text : {"<</A 1 ] /B 2>>", "<</A[1 >> 2]>>"}) {
    EXPECT_FALSE(parse_object<Dict>(text)) << text;
  }
}

TEST(Dict, LosesOnlyTheMalformedValue) {
  using Triple = std::array<float, 3>;
  for (const char* bad :
       {"1e-05", "nan", "0,5", "12px", "none", "-1.#INF", "-nan", "+", "1.2.3", "fals"}) {
    const auto text = fmt::format("<</A {}/B<</C {}>>/D[1 {} 3]/E 4>>", bad, bad, bad);
    const Dict dict = parse_object<Dict>(text).value();
    EXPECT_FALSE(dict.get<float>("A")) << bad;
    // Asked for as an Object, the bad word is a null, passed over whole so that the keys after it
    // are still found.
    EXPECT_TRUE(dict.get("A").value().is_null()) << bad;
    EXPECT_EQ(dict.get<Dict>("B").value().size(), 1u) << bad;
    // Inside a tuple the bad element counts as 0 and its neighbours keep their places.
    EXPECT_EQ(dict.get<Triple>("D"), (Triple{1, 0, 3})) << bad;
    EXPECT_EQ(dict.get<int>("E"), 4) << bad;
  }
}

TEST(Dict, KeepsFileOrderAndTheLastDuplicateAtAnySize) {
  for (const int count : {12, 32, 33, 34, 50000}) {
    std::string text = "<<";
    for (int round = 0; round < 3; ++round) {
      // K12 gets 12, 13 and 14 over the three rounds, so i + 2 is the value that must remain.
      for (int i = count; i > 0; --i) text += fmt::format("/K{} {}", i, i + round);
    }
    text += ">>";
    const Dict dict = parse_object<Dict>(text).value();
    const std::vector<Name> keys = dict.keys();
    ASSERT_EQ(std::ssize(keys), count);
    for (int i = count; i > 0; --i) {
      ASSERT_EQ(keys[count - i].view(), fmt::format("K{}", i));
      ASSERT_EQ(dict.get<int>(keys[count - i]), i + 2);
    }
    // In byte order K0 sorts before the keys present and L after them.
    EXPECT_FALSE(dict.contains_key("K0"));
    EXPECT_FALSE(dict.contains_key("L"));
  }
}

TEST(Dict, ReadsTheEntriesOfAnInlineImage) {
  Reader reader(" /W 4 /F [/AHx] ID data");
  EXPECT_EQ(Dict::read_inline_image(reader, ReaderContext::content_stream()).value().size(), 2u);
  EXPECT_EQ(support::as_text(reader.tail()), " data");
  // A stray object is refused here, unlike between the entries of an ordinary dictionary.
  Reader stray("/W 4 4 ID");
  EXPECT_FALSE(Dict::read_inline_image(stray, ReaderContext::content_stream()));
}

}  // namespace
}  // namespace pdf_syntax
