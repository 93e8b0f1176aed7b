/*
 * Pins down how objects, dictionaries, errors and text strings behave when they are compared,
 * copied, changed and turned into messages. Values are built in C++ or written as PDF syntax and
 * run through `parse`, so many checks rest on objects being equal by structure. That equality
 * ignores the order of dictionary keys, so the order has to be read by walking the entries.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "base/support/work.h"
#include "model/morsane/testing/values.h"
#include "model/morsane/text_string.h"

namespace tavorine_morsane {
namespace {

std::string keys_of(const Dictionary& dict) {
  std::string keys;
  for (const auto& entry : dict) keys += entry.key.view();
  return keys;
}

TEST(Dictionary, KeepsItsOrderExceptThatRemovalMovesTheLastEntry) {
  Dictionary dict{{"A", 1}, {"B", 2}, {"C", 3}};
  dict.set("A", 4);
  EXPECT_EQ(keys_of(dict), "ABC");
  // C, the last entry, takes the place of A, so "ABC" becomes "CB".
  EXPECT_EQ(dict.remove("A"), Object(4));
  EXPECT_EQ(keys_of(dict), "CB");
  EXPECT_FALSE(dict.remove("A"));
  EXPECT_EQ(dict.get("Kids").error().message(), "missing required dictionary key \"Kids\"");
}

TEST(Dictionary, LargeOnesStayConsistentThroughRemovalAndCopying) {
  Dictionary dict;
  for (int i = 0; i < 300; ++i) dict.set(std::to_string(i), i);
  // Takes out the odd keys from 299 down to 1 and leaves the 150 even ones.
  for (int i = 299; i >= 0; i -= 2) dict.remove(std::to_string(i));
  const Dictionary copy = dict;
  // Done after copying, so that the loop, which still expects "0" in the copy, shows that the two
  // share no entries.
  dict.remove("0");
  for (int i = 0; i < 300; ++i) {
    EXPECT_EQ(copy.integer(std::to_string(i)).value_or(-1), i % 2 == 0 ? i : -1);
  }
}

TEST(Object, CopiesCountAgainstTheLimitOfWork) {
  const std::string text(100'000, 'x');
  // The bulk lies in the number of elements, in a value and in a key, so that a copy has to be
  // charged for each of them.
  const Object shared[] = {Array(text.size(), Object(1)), Dictionary{{"A", String(text)}},
                           Dictionary{{text, 1}}};
  for (const Object& object : shared) {
    Array copies;
    const support::WorkLimit limit(text.size());
    EXPECT_THROW(copies.push_back(object), support::WorkLimitExceeded);
  }
}

TEST(Object, ComparesByKindAndStructure) {
  EXPECT_EQ(parse("<</A 1/B[/N(s)]>>"), (Dictionary{{"B", Array{"N", String("s")}}, {"A", 1}}));
  EXPECT_NE(parse("(A)"), parse("<41>"));
  EXPECT_NE(Object(1), Object(1.0));
  EXPECT_NE(Object(NAN), Object(NAN));
  EXPECT_NE(Object(Stream({}, "a")), Object(Stream({}, "b")));
}

TEST(Object, CanBeReplacedByItsOwnPartAndCopiesAreIndependent) {
  Object object = parse("[[(a string too long to be stored inline)]]");
  // The source lives inside the target, so assignment must not destroy the old array before it has
  // taken the string out.
  object = std::move(object.get_if<Array>()->front());
  EXPECT_EQ(object, parse("[(a string too long to be stored inline)]"));

  const Object original = Stream({}, "abc");
  Object copy = original;
  copy.get_if<Stream>()->set_content({});
  // The expected dictionary spells out /Length 3 although the original was built from an empty
  // one.
  EXPECT_EQ(original, Stream({{"Length", 3}}, "abc"));
}

TEST(Object, TypedReadsNameWhatTheyWanted) {
  EXPECT_EQ(parse("(s)").as_name().error().message(),
            "object has wrong type; expected type Name but found type String");
  EXPECT_EQ(Object(Stream({{"Type", "XObject"}}, "")).type_name(), "XObject");
  // A /Type that is a string does not count as a type name, so /Linearized decides.
  EXPECT_EQ(parse("<</Type(s)/Linearized 1>>").type_name(), "Linearized");
  EXPECT_EQ(parse("<<>>").type_name().error(), Error::DictKey);
}

TEST(Error, MessagesCarryTheirDetails) {
  EXPECT_EQ(Error(Error::ObjectNotFound, ObjectId{12, 0}).message(), "object ID 12 0 not found");
  EXPECT_EQ(Error(XrefError::PrevStart).message(),
            "failed parsing cross reference table: invalid start value in Prev field");
  EXPECT_EQ(Error(Error::InvalidOffset, 7).debug_text(), "InvalidOffset(7)");
}

TEST(TextString, ChoosesAnEncodingThatReadsBack) {
  // Tab and line ends stay in a literal string. The others become UTF-16BE after the mark FEFF;
  // U+1D11E needs the surrogate pair D834 DD1E.
  const std::pair<std::string_view, std::string_view> cases[] = {{"", "()"},
                                                                 {"a\tb\r\n(c", R"((a\tb\r\n\(c))"},
                                                                 {"é", "<FEFF00E9>"},
                                                                 {"\x18", "<FEFF0018>"},
                                                                 {"\x7F", "<FEFF007F>"},
                                                                 {"\U0001D11E", "<FEFFD834DD1E>"}};
  for (const auto& [text, stored] : cases) {
    EXPECT_EQ(text_string(text), parse(stored));
    EXPECT_EQ(decode_text_string(parse(stored)), text);
  }
}

TEST(TextString, DecodesOtherFormsAndRefusesIllFormedUnicode) {
  // 80 and A0 are the bullet and the euro sign in PDFDocEncoding; AD is undefined there and drops
  // out.
  EXPECT_EQ(decode_text_string(parse("<80A0AD41>")), "•€A");
  EXPECT_EQ(decode_text_string(parse("<EFBBBFC3A9>")), "é");
  // A last byte without a partner counts as the first of its pair: 42 becomes 4200 here, but 0042,
  // or "B", in the little-endian case below.
  EXPECT_EQ(decode_text_string(parse("<FEFF004142>")), "A\u4200");
  EXPECT_EQ(decode_text_string(parse("<FFFEA9033DD800DE>")), "Ω😀");
  EXPECT_EQ(decode_text_string(parse("<FFFE410042>")), "AB");
  // A high surrogate with nothing after it is refused in either byte order, as is FF, which UTF-8
  // never uses.
  EXPECT_EQ(decode_text_string(parse("<FEFFD800>")).error(), Error::TextStringDecode);
  EXPECT_EQ(decode_text_string(parse("<FFFE00D8>")).error(), Error::TextStringDecode);
  EXPECT_EQ(decode_text_string(parse("<EFBBBFFF>")).error(), Error::TextStringDecode);
}

}  // namespace
}  // namespace tavorine_morsane
