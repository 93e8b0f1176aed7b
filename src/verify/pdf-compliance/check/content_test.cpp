/*
 * Lexes short literal streams and compares the resulting operations and tokens, down to decoded
 * numbers, strings and dictionaries. Malformed input gets as much room as valid input, since a bad
 * token has to be kept and the operators around it still found. The last test goes through a built
 * PDF and a Context instead, to check how a page's streams are joined and when pages share one
 * Content.
 */
#include "verify/pdf-compliance/check/content.h"

#include <gtest/gtest.h>

#include <cmath>

#include "model/pdf-syntax/testing/open.h"
#include "verify/pdf-compliance/testing/conforming_file.h"

namespace pdf_compliance::check {
namespace {

using namespace std::string_view_literals;

Content lex(std::string_view text) { return Content(support::to_vector(text)); }

// "a,b op;" for each operation.
std::string outline(const Content& content) {
  std::string text;
  for (const Operation& operation : content.operations()) {
    for (const Token& token : operation.operands) text += fmt::format("{},", token.text());
    if (!operation.operands.empty()) text.back() = ' ';
    text += fmt::format("{};", operation.name);
  }
  return text;
}

TEST(ContentLexer, SplitsAtDelimitersAndNeverGivesUp) {
  // An unclosed string takes the rest of the stream with it, so its Q is no operator, and tokens
  // after the last operator do not show in the outline. The sv suffix keeps the NUL, where a plain
  // literal would end.
  const struct {
    std::string_view content, operations;
  } cases[] = {{"Q/Span<</A 1>>BDC EMC/P MP", "Q;Span,<<,A,1,>> BDC;EMC;P MP;"},
               {"q\0Q"sv, "q;Q;"},
               {"/Im#31 Do % g\rn", "Im1 Do;n;"},
               {"[(a(g)\\)k)-5<4 1>]TJ", "[,(a(g)\\)k),-5,<4 1>,] TJ;"},
               {") > } 1.2.3 null Xy", "),>,},1.2.3,null Xy;"},
               {"q (never closed Q", "q;"},
               {"ID q BI Q", "ID;q;BI;Q;"}};
  for (const auto& c : cases) EXPECT_EQ(outline(lex(c.content)), c.operations) << c.content;
}

TEST(ContentLexer, ReadsNumbersAndStrings) {
  const Content content =
      lex("+7 -.5 3000000000.0 --4 1e-999 1e999 0.00 <41 4> (\\101\\n\\\nb) <4");
  const auto tokens = content.tokens();
  ASSERT_EQ(tokens.size(), 10u);
  EXPECT_EQ(tokens[0].kind(), Token::Kind::Integer);
  EXPECT_EQ(tokens[0].number(), 7);
  EXPECT_EQ(tokens[1].number(), -0.5);
  EXPECT_EQ(tokens[2].kind(), Token::Kind::Real);
  EXPECT_FALSE(tokens[3].is_number());
  // Too small for a double, yet it must stay distinct from a written zero.
  EXPECT_GT(tokens[4].number(), 0);
  EXPECT_TRUE(std::isinf(tokens[5].number()));
  EXPECT_EQ(tokens[6].number(), 0);
  // A missing last digit counts as 0, so <41 4> gives the bytes 0x41 and 0x40.
  EXPECT_EQ(tokens[7].string(), "A@");
  EXPECT_EQ(tokens[8].string(), "A\nb");
  EXPECT_FALSE(tokens[9].is_string());
}

TEST(ContentLexer, ReadsDictionariesAndSkipsImageData) {
  // Only the second EI ends the image: stopping at the first would turn k into an operation.
  const Content content =
      lex("/Span <</Lang (en) /K <</A 1>> >> BDC BI /W 8 /H 1 /BPC 8 /CS/G ID ( EI k  \nEI Q");
  const auto operations = content.operations();
  ASSERT_EQ(operations.size(), 3u);
  EXPECT_EQ(operations[0].dict_operand().value().get<String>("Lang"), "en");
  EXPECT_FALSE(operations[0].inline_image());
  EXPECT_EQ(operations[1].name, "BI");
  EXPECT_EQ(operations[1].inline_image().value().get<Name>("CS"), "G");
  EXPECT_EQ(operations[2].name, "Q");
  EXPECT_TRUE(operations[2].operands.empty());
}

TEST(ContentOf, JoinsStreamsAndIsSharedBetweenPages) {
  ConformingFile file(PdfALevel::A2b);
  const int first = file.add_stream("", "q 1");
  const int broken = file.add_stream("/Filter /ASCIIHexDecode", "xyz");
  const int second = file.add_stream("", "w Q");
  const std::string list = fmt::format("/Contents [{} 0 R {} 0 R {} 0 R]", first, broken, second);
  file.add_page("", "", list);
  file.add_page("", "", list);
  file.add_page("", "", fmt::format("/Contents [{} 0 R {} 0 R]", first, first));
  file.add_page("", "", "/Contents []");
  const auto pdf = pdf_syntax::open_pdf(file.build());
  Context ctx(pdf, file.level());

  const auto content = content_of(ctx, ctx.pages()[0]);
  // The 1 that ends the first stream becomes the operand of the w that begins the last, across the
  // undecodable one.
  EXPECT_EQ(outline(*content), "q;1 w;Q;");
  EXPECT_EQ(content_of(ctx, ctx.pages()[1]), content);
  EXPECT_EQ(outline(*content_of(ctx, ctx.pages()[2])), "q;1 q;");
  EXPECT_EQ(content_of(ctx, ctx.pages()[3]), nullptr);
}

}  // namespace
}  // namespace pdf_compliance::check
