/*
 * Exercises the content reader and writer mostly by decoding a text, encoding the result and
 * comparing. The cases cover normalized spacing and numbers, inline images, input that must be
 * refused, and the reader's offsets once it meets damage.
 */
#include "model/morsane/content.h"

#include <gmock/gmock.h>

#include "model/morsane/testing/values.h"

namespace tavorine_morsane {
namespace {

using namespace std::string_view_literals;

// A failure yields its message, so one comparison serves for results and errors.
std::string reencoded(std::string_view text) {
  const auto content = Content::decode(support::as_bytes(text));
  return content ? std::string(support::as_text(content->encode())) : content.error().message();
}

// The output is normalized but drops no operand: `.5` gains a zero, and `1e-05`, no number here,
// becomes null. The `sv` suffix keeps the text behind a zero byte.
TEST(Content, KeepsEveryOperation) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {" % only a comment", ""},
      {"q 1 0 0 1 0 .5 cm Q", "q\n1 0 0 1 0 0.5 cm\nQ"},
      {"BT/F1 12 Tf[(A)-120<42>]TJ T*(x)' ET", "BT\n/F1 12 Tf\n[(A) -120<42>] TJ\nT*\n(x) '\nET"},
      {"1\0%one\n %two\r\f2 m"sv, "1 2 m"},
      {"5 0 d0 [] 0 d0.5 w 1 0 R", "5 0 d0\n[] 0 d\n0.5 w\n1 0 R"},
      {"/P<</On true>>BDC null false n f", "/P <</On true>> BDC\nnull false n\nf"},
      {"[(A)1e-05(B)]TJ", "[(A) null(B)] TJ"},
      {"1 --17.20 TD[(A)--120(B)---.5]TJ", "1 -17.2 TD\n[(A) -120(B) -0.5] TJ"},
      {"-9999999999999999999 w", "-10000000000000000000.0 w"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(reencoded(text), expected);
}

// The texts in the loop already have the writer's form, so they must return byte for byte. Several
// hold `EI` inside their data, such as the 14 bytes that /W 14 gives.
TEST(Content, WritesInlineImagesBackInPlace) {
  for (const std::string_view text : {
           "q\nBI /W 4 /H 1 /BPC 8 /CS /G ID  EI.\nEI\nQ",
           "BI /W 10 /H 1 /IM true ID ab\nEI",
           "BI /W 1 /H 1 /BPC 8 /CS [/I/RGB 0<000000>] ID a\nEI",
           "BI /W 2 /H 1 /BPC 8 /CS /Named /F /AHx ID 4142> EI\nQ",
           "BI /F [/A85/Fl] ID 5sEIdp~>\nEI\nQ",
           // These only look as if some text came after a first end.
           "BI /W 14 /H 1 /CS /G ID abEI (x) Tj ET\nEI",
           "BI /F /A85 ID 5sEI(Tj)dp~>\nEI\nQ",
           "BI /F /Fl ID x\x9C EI(\x80)\"\t\x81 Tj\t\x82\nEI\nQ",
       }) {
    EXPECT_EQ(reencoded(text), text);
  }
  EXPECT_EQ(reencoded("BI/W 2/H 1/CS/G ID\r\nab\r\nEI"), "BI /W 2 /H 1 /CS /G ID ab\nEI");
  EXPECT_EQ(reencoded("BI/W 2/H 1/I No/CS/G ID ab EI"), "BI /W 2 /H 1 /I null /CS /G ID ab\nEI");
}

// One bad operation fails the whole text, even after a good `q`.
TEST(Content, RefusesWhatItWouldOtherwiseLose) {
  for (const char* text : {"q } Q", "q 1 2", "q (open Tj", "BI /W 1 ID no end", "BI /W ID a EI",
                           "5--3 w", "+-3 w", "-- w"}) {
    EXPECT_EQ(reencoded(text), "couldn't parse input: invalid content stream") << text;
  }
}

TEST(ContentReader, TellsWhereOperationsStoodAndStopsAtDamage) {
  ContentReader reader(support::as_bytes(" 1 w ] Q"));
  Operation operation;
  ASSERT_TRUE(reader.next(operation));
  EXPECT_EQ(operation, (Operation{"w", {1}}));
  EXPECT_FALSE(reader.next(operation));
  EXPECT_TRUE(reader.failed());
  // After the refused `]` the offsets still frame `1 w`, bytes 1 to 4, with the end exclusive.
  EXPECT_EQ(std::pair(reader.start_offset(), reader.end_offset()), std::pair(size_t{1}, size_t{4}));
}

}  // namespace
}  // namespace tavorine_morsane
