/*
 * Runs the same small fonts through the drawing reader and the validating one and compares each
 * answer with its own expected value. Both readers share an interface, so one template asks both.
 */
#include "fonts/cff-parser/table.h"

#include <gtest/gtest.h>

#include "fonts/pdf-font/font/cff/table.h"
#include "fonts/pdf-font/testing/fonts.h"

namespace cff_parser::cff {
namespace {

using pdf_font::testing::CffFont;
using Answer = std::optional<uint16_t>;

enum class Query { Width, IndexOfA, IndexOfCode97 };

// A font that fails to parse and a font without the answer both give nullopt, so the cases cannot
// tell the two apart.
template <typename Reader>
Answer ask(const CffFont& font, Query query) {
  const std::string data = font.build();
  const auto table = Reader::parse(support::as_bytes(data));
  if (!table) return std::nullopt;
  if (query == Query::Width) return table->glyph_width(0);
  return query == Query::IndexOfA ? table->glyph_index_by_name("A") : table->glyph_index(97);
}

TEST(CffParser, DiffersFromTheDrawingReaderOnlyInStrictness) {
  const std::vector<std::string> blanks(3, "endchar");
  // The built fonts add 100 to a width operand, so 23 gives 123. #ff031fffff is just under 800 in
  // 16.16 fixed point, which drawing rounds and validation cuts. The charset 01 0022 0a claims 11
  // names from string 34 on, more than three glyphs can use. In 00 0022 0187 glyph 1 has the
  // standard string A and glyph 2 the font's own.
  const struct {
    const char* subject;
    CffFont font;
    Query query;
    Answer drawing, validation;
  } cases[] = {
      {"sound glyph", {{"23 endchar"}}, Query::Width, 123, 123},
      {"just below 900", {{"#ff031fffff endchar"}}, Query::Width, 900, 899},
      {"reserved operator", {{"#02 endchar"}}, Query::Width, 500, {}},
      {"dotsection", {{"dotsection endchar"}}, Query::Width, 500, {}},
      {"div", {{"10 2 div endchar"}}, Query::Width, 105, {}},
      {"no operands", {{"1 hmoveto hlineto"}}, Query::Width, 500, {}},
      {"long range", {.glyphs = blanks, .charset = "01 0022 0a"}, Query::IndexOfA, 1, {}},
      {"own string", {blanks, {}, {"A"}, "00 0022 0187"}, Query::IndexOfA, 2, 1},
      {"CID-keyed",
       {.glyphs = blanks, .charset = "01 0001 01", .fd_select = "00 000000"},
       Query::Width,
       {},
       500},
      {"ISOAdobe", {blanks}, Query::IndexOfA, 34, 34},
      {"Expert",
       {.glyphs = blanks, .charset = "01", .encoding = "01"},
       Query::IndexOfCode97,
       55,
       55},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(ask<pdf_font::font::cff::Table>(c.font, c.query), c.drawing) << c.subject;
    EXPECT_EQ(ask<Table>(c.font, c.query), c.validation) << c.subject;
  }
}

}  // namespace
}  // namespace cff_parser::cff
