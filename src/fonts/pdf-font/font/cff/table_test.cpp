/*
 * Tests the CFF table in two ways. Real fonts and the predefined tables are turned into text
 * listings and compared with what fontTools prints for the same data, so both sides must use the
 * same order and format. Small fonts built by CffFont from charstring source and hex then pin down
 * single rules: encodings, font DICTs, flex, accents, errors and truncated data.
 */
#include "fonts/pdf-font/font/cff/table.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "fonts/pdf-font/font/cff/predefined.h"
#include "fonts/pdf-font/testing/fonts.h"

namespace pdf_font::font::cff {
namespace {

using support::as_bytes;
using testing::CffFont;
using testing::OutlineRecorder;
using enum OutlineError;

// Drops the result on purpose: a glyph that fails shows up as whatever text was recorded until
// then.
std::string draw(const Table& table, uint16_t glyph) {
  OutlineRecorder recorder;
  std::ignore = table.outline(glyph, recorder);
  return recorder.text();
}

// Runs `script` with `top`, the Top DICT of an OpenType file, and `describe`.
std::string ask_font_tools(std::string_view file, std::string_view script) {
  return fixtures::Workspace().run_python(
      fmt::format("from fontTools.ttLib import TTFont\n{}\n"
                  "top = TTFont('{}', fontNumber=0)['CFF '].cff[0]\n{}",
                  testing::kDescribeGlyph, file, script));
}

TEST(Cff, NameKeyedFontMatchesFontTools) {
  const std::string data = testing::read_cff_table(testing::kNameKeyedFile);
  const Table table = Table::parse(as_bytes(data)).value();
  std::string listing;
  for (uint16_t glyph = 0; glyph < table.number_of_glyphs(); ++glyph) {
    const auto name = table.glyph_name(glyph).value();
    // The way back from a name must lead to the same glyph, which needs a font whose glyph names
    // are all different.
    EXPECT_EQ(table.glyph_index_by_name(name), glyph);
    listing += fmt::format("{} {} {}\n", name, draw(table, glyph), *table.glyph_width(glyph));
  }
  EXPECT_EQ(listing, ask_font_tools(testing::kNameKeyedFile, R"(
for name in top.charset:
    glyph = top.CharStrings[name]
    print(name, describe(glyph), glyph.width))"));
}

TEST(Cff, CidKeyedFontMatchesFontTools) {
  const std::string data = testing::read_cff_table(testing::kCidKeyedFile);
  const Table table = Table::parse(as_bytes(data)).value();
  std::string listing;
  // Takes 676 CIDs, from 1 to 65476. The range in the script must have the same start, end and
  // step.
  for (int cid = 1; cid < 65535; cid += 97) {
    listing += draw(table, table.glyph_index_by_cid(cid).value()) + "\n";
  }
  EXPECT_EQ(listing, ask_font_tools(testing::kCidKeyedFile, R"(
for cid in range(1, 65535, 97):
    print(describe(top.CharStrings["cid%05d" % cid])))"));
}

// Lists the standard strings, the three charsets and StandardEncoding as names, in the order in
// which the script prints them. An unused code has SID 0 and so appears as .notdef.
TEST(Cff, PredefinedTablesMatchFontTools) {
  std::string listing;
  const auto add = [&](uint16_t sid) { listing += fmt::format("{}\n", standard_string(sid)); };
  for (uint16_t sid = 0; sid < kStandardStringCount; ++sid) add(sid);
  for (const uint32_t id : {0, 1, 2}) {
    for (const uint16_t sid : predefined_charset(id)) add(sid);
  }
  for (int code = 0; code < 256; ++code) add(standard_encoding_sid(code));
  EXPECT_EQ(listing, fixtures::Workspace().run_python(R"(
from fontTools import cffLib as c
from fontTools.encodings.StandardEncoding import StandardEncoding
print(*c.cffStandardStrings, *c.cffISOAdobeStrings, *c.cffIExpertStrings,
      *c.cffExpertSubsetStrings, *StandardEncoding, sep="\n"))"));

  // fontTools lacks the Expert encoding.
  const std::pair<int, std::string_view> expert[] = {
      {35, ".notdef"},  {47, "fraction"},      {73, "isuperior"},
      {87, "fi"},       {97, "Asmall"},        {172, "Dotaccentsmall"},
      {189, "onehalf"}, {200, "zerosuperior"}, {255, "Ydieresissmall"}};
  for (const auto& [code, name] : expert) {
    EXPECT_EQ(standard_string(expert_encoding_sid(code)), name);
  }
}

TEST(Cff, MapsCodesThroughOwnEncodingThenStandardEncoding) {
  // The glyphs are A, B and C. Codes 1 and 2 form a range, and code 9 is a supplement for C.
  const std::string data =
      CffFont{.glyphs = {4, "endchar"}, .charset = "01 0022 02", .encoding = "81 01 0101 01 090024"}
          .build();
  const Table table = Table::parse(as_bytes(data)).value();
  // Code 2 is the second of the range and so means glyph 2, while code 9 gets its glyph through
  // the SID of C.
  EXPECT_EQ(table.glyph_index(2), 2);
  EXPECT_EQ(table.glyph_index(9), 3);
  // The font's own encoding lacks this code, so StandardEncoding leads to the SID of A and the
  // charset to glyph 1.
  EXPECT_EQ(table.glyph_index('A'), 1);
  // StandardEncoding knows D, but no glyph in the charset has its SID.
  EXPECT_EQ(table.glyph_index('D'), std::nullopt);
  // Neither encoding uses code 3, and the fallback then gives glyph 0 and not an absent result.
  EXPECT_EQ(table.glyph_index(3), 0);
}

// Each form of FDSelect says the same: glyphs 0 and 1 have font DICT 0, and glyph 2 has font DICT
// 1. Glyphs 1 and 2 run the same charstring, so a different result can come only from their DICTs.
TEST(Cff, FindsEachGlyphsFontDict) {
  // One byte a glyph, ascending ranges, and ranges out of order.
  for (const char* select :
       {"00 00 00 01", "03 0002 000000 000201 0003", "03 0003 000201 000300 000000 0003"}) {
    const std::string data = CffFont{.glyphs = {3, "-107 callsubr"},
                                     .subrs = {"5 hmoveto endchar"},
                                     .charset = "00 0007 0300",
                                     .fd_select = select}
                                 .build();
    const Table table = Table::parse(as_bytes(data)).value();
    EXPECT_EQ(table.glyph_index_by_cid(0x300), 2);
    // With few subroutines the bias is 107, so -107 calls subroutine 0, which moves to 5,0 and
    // ends the glyph.
    EXPECT_EQ(draw(table, 1), "M5,0 Z ");
    EXPECT_EQ(table.glyph_matrix(1), kDefaultFontMatrix);
    DummyOutline sink;
    // The DICT of glyph 2 leads to no subroutines, so the same call fails.
    EXPECT_EQ(table.outline(2, sink), fail(SubroutinesMissing));
    EXPECT_FLOAT_EQ(table.glyph_matrix(2)[0], 0.002f);
    EXPECT_FLOAT_EQ(table.glyph_matrix(2)[3], 0.002f);
  }
}

// Flex operands are relative steps, and the expected points are their running sums. In the first
// flex1 case the steps add up to 10,5, so the last operand goes along x: 10 + 7 is 17, and y
// returns to 0. In the second the sums are 5,10 and the axes swap.
TEST(Cff, DrawsFlexAndFractions) {
  const std::pair<std::string, std::string_view> cases[] = {
      {"1 2 3 4 5 6 7 8 9 10 11 12 50 flex", "C1,2,4,6,9,12 C16,20,25,30,36,42"},
      {"1 2 3 4 5 6 7 hflex", "C1,0,3,3,7,3 C12,3,18,0,25,0"},
      {"1 2 3 4 5 6 7 8 9 hflex1", "C1,2,4,6,9,6 C15,6,22,14,31,0"},
      {"2 1 2 1 2 1 2 1 2 1 7 flex1", "C2,1,4,2,6,3 C8,4,10,5,17,0"},
      {"1 2 1 2 1 2 1 2 1 2 7 flex1", "C1,2,2,4,3,6 C4,8,5,10,0,17"},
      {"10 4 div #fffffe8000 rlineto", "L2.5,-1.5"}};
  // The leading 0 hmoveto opens a contour at the origin, so the drawn coordinates equal the sums
  // of the steps.
  for (const auto& [source, drawn] : cases) {
    const std::string data = CffFont{.glyphs = {"0 hmoveto " + source + " endchar"}}.build();
    EXPECT_EQ(draw(*Table::parse(as_bytes(data)), 0), fmt::format("M0,0 {} Z ", drawn));
  }
}

// Glyphs 3 and 4 are composed by endchar from the codes 65 and 194, which are A and acute in
// StandardEncoding. Both components declare five stems, so each mask takes one byte. If the stems
// of the first carried over to the second, ten stems would need two bytes and the mask would
// swallow the next operand.
TEST(Cff, AccentComponentsKeepTheirOwnHintsAndWidths) {
  const std::string hinted = "77 1 1 1 1 1 1 1 1 1 1 hstem hintmask #f8 ";
  const std::string data =
      CffFont{.glyphs = {"endchar", hinted + "1 hmoveto endchar", hinted + "2 hmoveto endchar",
                         "30 40 65 194 endchar", "200 30 40 65 194 endchar"},
              .charset = "00 0022 007d 00ab 00ac"}
          .build();
  const Table table = Table::parse(as_bytes(data)).value();
  // The accent starts at 2,0 and is shifted by 30,40, which gives 32,40; the base stays at 1,0.
  EXPECT_EQ(draw(table, 3), "M1,0 Z M32,40 Z ");
  EXPECT_EQ(draw(table, 4), draw(table, 3));
  // Four operands hold no width, so the default of 500 applies and not the 77 in the components.
  // The fifth operand of glyph 4 is a width of 200, to which the nominal width adds 100.
  EXPECT_EQ(table.glyph_width(3), 500);
  EXPECT_EQ(table.glyph_width(4), 300);
}

TEST(Cff, ReportsWhyAGlyphFails) {
  // Subroutines 0 to 8 each call the next twenty times; 10 calls itself.
  std::vector<std::string> subrs(10);
  // The bias of 107 turns k - 106 into k + 1. Run to the end, the calls would multiply by twenty
  // at each level, so the nesting limit has to stop them on the way down.
  for (int i = 0; i < 9 * 20; ++i) subrs[i / 20] += fmt::format("{} callsubr ", i / 20 - 106);
  // This is subroutine 10, as -97 + 107 is 10. Subroutine 9 stays empty.
  subrs.emplace_back("-97 callsubr");

  const std::pair<std::string, OutlineError> cases[] = {
      {"endchar", EmptyOutline},
      {"1 hmoveto", NoEndchar},
      {"1 1 hstem hintmask", NoEndchar},
      {"1 hmoveto endchar 1", TrailingData},
      {"#1c00", UnexpectedEnd},
      {"1 1 rlineto", NoCurrentPoint},
      {"1 hmoveto 1 2 3 4 5 6 vhcurveto", BadOperandCount},
      {"#" + std::string(2 * 49, '8'), StackFull},
      {"1 0 div hmoveto endchar", BoundsTooLarge},
      {"div callsubr", SubroutineOutOfRange},
      {"0 0 65 300 endchar", BadAccentGlyph},
      {"-97 callsubr", NestingTooDeep},
      {"-107 callsubr", NestingTooDeep}};
  // Each source becomes glyph 0 of a font of its own, with the same subroutines. The StackFull
  // case is 49 bytes that each push a number, one more than the 48 operands a Type 2 stack holds.
  for (const auto& [source, error] : cases) {
    const std::string data = CffFont{.glyphs = {source}, .subrs = subrs}.build();
    DummyOutline sink;
    EXPECT_EQ(Table::parse(as_bytes(data))->outline(0, sink), fail(error)) << source;
  }
}

// Each shorter prefix, down to no bytes, must be refused by parse itself, before a glyph is drawn;
// only the whole font is accepted.
TEST(Cff, RefusesEveryTruncation) {
  const std::string data = CffFont{.glyphs = {2, "endchar"}, .charset = "00 0022"}.build();
  for (size_t size = 0; size <= data.size(); ++size) {
    // The prefix gets a buffer of its own, so a read past its end cannot find the rest of the font
    // there.
    const auto bytes = support::to_vector(data.substr(0, size));
    EXPECT_EQ(Table::parse(bytes).has_value(), size == data.size());
  }
}

}  // namespace
}  // namespace pdf_font::font::cff
