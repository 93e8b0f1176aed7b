#include "api/pdf-engine/document.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <stdexcept>

#include "base/fixtures/pdf_builder.h"
#include "base/support/binary_text.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_engine {
namespace {

using fixtures::PdfBuilder;
using fixtures::ref;

pdf_syntax::PdfData data_of(std::string_view file) {
  return pdf_syntax::PdfData(support::to_vector(file));
}

PdfDocument open(std::string_view file) { return PdfDocument::open(data_of(file)).value(); }

TEST(ExtractText, FindsWordsHoweverTheyAreShown) {
  const struct {
    std::string content, text;
  } cases[] = {
      {"[(one) -250 (two)] TJ", "one two\n"},
      {"[(A) 120 (V)] TJ", "AV\n"},
      {"-0.2 Tc [(set) -150 (tightly)] TJ", "set tightly\n"},
      {"-7.7 Tc [(R) -655 (A) -655 (N)] TJ", "RAN\n"},
      {"2.4 Tc (A NEW ER) Tj 0 Tc (A) Tj", "A NEW ERA\n"},
      {"(t) Tj 2.4 Tc (ob) Tj 0 Tc (e) Tj", "to be\n"},
      // A sign between two digits belongs to their number, if letter spacing alone parts them.
      {"2.4 Tc (1,234.50 12:30 3/4) Tj", "1,234.50 12:30 3/4\n"},
      {"2.4 Tc (- 2 - 5-fold 1...2) Tj", "- 2 - 5 - fold 1 . . . 2\n"},
      {"2.4 Tc [(1) -100 (,2,) -100 (3)] TJ", "1 , 2 , 3\n"},
      {"2.4 Tc (0-1,) Tj 1 0 0 rg (2-) Tj", "0-1 , 2 -\n"},
      // Digits that stand close together show that the spacing is a blank.
      {"(page 1) Tj 2.4 Tc (2-) Tj 0 Tc (15) Tj", "page 12 - 15\n"},
      {"2.4 Tc (3/) Tj 0 Tc (12) Tj", "3 / 12\n"},
      // Its exponent is drawn later.
      {"4 Tc (5-x) Tj 0 Tc /F1 6 Tf 6.7 4 Td (2) Tj", "52- x\n"},
      // Gaps that blanks have after them, too, are letter spacing, in all spans of the line.
      {"[(t) -200 (o) -200 ( ) -200 (b) -140 (e) -310 (a) -200 (t)] TJ", "to be at\n"},
      {"[(o) -200 (n) -200 ( ) -200 (a) -200 ( ) -200] TJ 1 0 0 rg [(m) -200 (a) -200 (t)] TJ",
       "on a mat\n"},
      {"[(t) -200 (o) ( ) -200 (b) -200 (e)] TJ", "t o b e\n"},
      {"[(see) -200 ( ) -200 (it) -200 (now)] TJ", "see it now\n"},
      {"[(t) -300 (o)] TJ 0 -14 Td [(b) -200 (e) -200 ( ) -200 (a) -200 (t)] TJ", "t o\nbe at\n"},
      {"[(t) -200 (o) -200 ( ) -200 (b)] TJ 1 0 0 rg [-200 (e) -200 (a) -200 (t)] TJ", "to beat\n"},
      {"[(t) -600 (o) -600 ( ) -600 (b) -600 (e)] TJ", "to be\n"},
      {"[(P) -300 (.) -300 ( ) -300 (S) -300 (.)] TJ", "P. S.\n"},
      {"[(#) -300 ( ) -300 (1) -300 (2)] TJ", "# 12\n"},
      {"[(5) -300 (0) -300 ( ) -300 (%)] TJ", "50 %\n"},
      {"[(x) -500 (-) -500 ( ) -500 (-) -500 (x)] TJ", "x- -x\n"},
      // Without any blank, as in the head of a table, an amount, or code by TeX.
      {"[(T) -160 (o) -230 (t) -220 (a) -220 (l)] TJ", "Total\n"},
      {"[($) -300 (1) -300 (,) -300 (2) -300 (0) -300 (0) -300 (.) -300 (5) -300 (0)] TJ",
       "$1,200.50\n"},
      {"[(i) -220 (f) -760 (\\() -190 (x) -190 (\\))] TJ", "if (x)\n"},
      // Two words and a letter between them, which is read from the right.
      {"[(x) -200] TJ /Span << /ActualText <FEFF05D5> >> BDC (a) Tj EMC [-200 (y)] TJ", "x ו y\n"},
      // The word before it was redacted.
      {"[( ) -300 (p) -300 (l) -300 (a) -300 (n)] TJ", " plan\n"},
      // Justified.
      {"[(t) -200 (o) -200 ( ) -500 (b) -200 (e) -200 ( ) -500 (a) -200 (t)] TJ", "to be at\n"},
      {"[(see ) -1400 (.) -1400 (.) -1400 (.) -1400 (.) -1400 (.) -1400 (.)] TJ",
       "see . . . . . .\n"},
      // Long and short words in the place of others.
      {"[(t) -200 (o) -200 ( ) -200 (a) -200 ( ) -90] TJ 2 Tc (be) Tj 0 Tc [(a) -200 (t)] TJ",
       "to a beat\n"},
      {"[(t) -200 (o) -200 ( ) -200] TJ 2 Tc (be) Tj", "to be\n"},
      {"[(t) -600 (o) -600 ( ) -600] TJ 7.2 Tc (be) Tj", "to be\n"},
      {"[(b) -200 (e) -2500 ( ) -200 (a) -200 (t)] TJ", "be at\n"},
      // Answers to tick, after the number of the question.
      {"[(5 ) -1200 (A) -200 (B) -200 (C) -200 (D)] TJ", "5 A B C D\n"},
      {"[(5 ) -900 (A) -200 (B) -200 (C) -600 (6 ) -900 (A) -200 (B) -200 (C)] TJ",
       "5 A B C 6 A B C\n"},
      {"[(5 ) -600 (A) -600 (B) -600 (C) -600 (D) -600 (E)] TJ", "5 A B C D E\n"},
      {"[(5) -694 ( ) -972 (A) -583 (B) -583 (C)] TJ", "5 A B C\n"},
      // Rows with an empty cell, whose texts start, end or have their middle below each other.
      {"[(A) -500 (B) -500 ( ) -889 (C) -445 (D)] TJ", "A B C D\n"},
      {"[(7) -889 ( ) -1167 (15) -333 (3) -889 ( ) -1167 (8) -889 (20)] TJ", "7 15 3 8 20\n"},
      {"[(4) -944 (7) -1222 ( ) -944 (2) -944 (9) -944 (5)] TJ", "4 7 2 9 5\n"},
      {"[(I) -622 (N) -178 (M) -67 (I) -622 (N)] TJ", "I N MI N\n"},
      {"[(5) -200 (8) -200 (5) -200 (3)] TJ", "5 8 5 3\n"},
      {"[(9) -500 (0) -500 ( ) -500 ( )] TJ", "9 0\n"},
      {"[(4) -644 (7) -783 ( ) -783 (2) -644 (9) -644 (5)] TJ", "4 7 2 9 5\n"},
      {"[(7) -600 (15) -600 ( ) -600 (3)] TJ", "7 15 3\n"},
      {"[(A) -533 (B) -505 (C) -700 ( ) -700 (D) -505 (E)] TJ", "A B C D E\n"},
      // An equation by TeX, which draws blanks between words only.
      {"[(x) -278 (=) -278 (y ) -200 (if ) -200 (x) -278 (>) -278 (0)] TJ", "x = y if x > 0\n"},
      // Blanks that are drawn before the text of their line.
      {"[( ) -600 ( )] TJ 1 0 0 1 31 10 Tm [(6) -200 (9) -200 (4) -200 (3) -200 (2) -200 (7)] TJ",
       "  6 9 4 3 2 7\n"},
      // So browsers change the font within a line.
      {"1 0 0 1 10 10 Tm [(t) -200 (o)] TJ ET BT 1 0 0 1 10 10 Tm 14.808 0 Td ( ) Tj ET "
       "BT 1 0 0 1 10 10 Tm 20.544 0 Td [(b) -200 (e)] TJ",
       "to be\n"},
      // And so some producers place the cells of a table.
      {"(6) Tj ET BT 20 10 Td (9 ) Tj ET BT 35 10 Td (4) Tj ET BT 45 10 Td (3) Tj", "6 9 4 3\n"},
      {"1 0 0 1 10 0 Tm 0 10 Td (6) Tj 1 0 0 1 10 0 Tm 10 10 Td (9 ) Tj "
       "1 0 0 1 10 0 Tm 25 10 Td (4) Tj 1 0 0 1 10 0 Tm 35 10 Td (3) Tj",
       "6 9 4 3\n"},
      // A mark that is drawn after such a line.
      {"[(t) -400 (o) -400 ( ) -400 (b) -400 (e)] TJ /F1 6 Tf 8.2 4 Td (1) Tj", "to be1\n"},
      {"[(Ratifi) 278 ( ) (ed)] TJ", "Ratified\n"},
      {"[(Ratifi) ( ) 278] TJ (ed) Tj", "Ratified\n"},
      {"(see) Tj ( ) Tj 19.344 0 Td (below) Tj", "see below\n"},
      {"(see) Tj 16.5 0 Td [( ) 41 (n)] TJ", "seen\n"},
      {"(iM) Tj 1 0 0 rg 3 0 Td [( ) -527 (ac)] TJ", "iMac\n"},
      // Small print, whose blanks are narrower than a letter of the heading.
      {"/F1 20 Tf 20 TL 0 95 Td (WWWWWWWW) ' (WWWWWWWW) ' (WWWWWWWW) ' (WWWWWWWW) ' /F1 6 Tf "
       "0 -10 Td (pay) Tj 10.9 0 Td (now) Tj",
       "WWWWWWWW\nWWWWWWWW\nWWWWWWWW\nWWWWWWWW\npay now\n"},
      {"(" + std::string(64, 'i') + ") Tj /F1 27 Tf 2.7 Tc 0 20 Td (Spread) Tj",
       "Spread\n" + std::string(64, 'i') + "\n"},
      {"(Course:) Tj -0.3 0 Td /Span << /ActualText () >> BDC (Course:) Tj EMC 45 0 Td (Maths) Tj",
       "Course: Maths\n"},
      {"[(02) -333 (555) -333 (0123)] TJ /F2 12 Tf 13.344 0 Td (-) Tj 24.012 0 Td (-) Tj",
       "02-555-0123\n"},
      {"[(f) -333 (t) -611 (is)] TJ /F2 12 Tf 3.336 0 Td (\\() Tj 7.332 0 Td (\\)) Tj",
       "f(t) is\n"},
      {"[(as) -611 (t) -611 (is)] TJ /F2 12 Tf 16.008 0 Td (\\() Tj 7.332 0 Td (\\)) Tj",
       "as (t) is\n"},
      // The last digit was drawn first, and the larger blank after it last.
      {"80 0 Td (0) Tj -73.392 0 Td (00010020100) Tj /F1 16 Tf 80.064 0 Td ( ) Tj",
       "000100201000\n"},
      // In the text of a scan, only the blank may part two words.
      {"(one) Tj 1 0 0 rg -3.336 Tc ( ) Tj 0 Tc (two) Tj", "one two\n"},
      // Marks of footnotes and indices that are drawn after their line.
      {"[(paid) -490 (by you)] TJ /F1 6 Tf 22.68 4 Td (1) Tj", "paid1 by you\n"},
      {"[(paid ) -212 (by you)] TJ /F1 6 Tf 22.68 4 Td (1) Tj", "paid1 by you\n"},
      {"[(H) -333 (O, CO) -333 ( too)] TJ /F1 7 Tf 8.664 -2 Td (2) Tj 38 0 Td (2) Tj",
       "H2O, CO2 too\n"},
      {"[(paid ) -212 (by you)] TJ 0 -10 Td (now) Tj /F1 6 Tf 22.68 4 Td (1) Tj",
       "paid by you\nnow1\n"},
      // Raised by more than the baselines of one line differ elsewhere.
      {"[(paid) -490 (by you)] TJ /F1 6 Tf 22.68 5.2 Td (1) Tj", "paid1 by you\n"},
      {"( By you) Tj /F1 6 Tf -3.5 5.2 Td (1) Tj", "1 By you\n"},
      // An index and its exponent, in either order.
      {"(x) Tj /F1 7 Tf 6 -2.5 Td (2) Tj 0 7 Td (2) Tj", "x22\n"},
      {"(x) Tj /F1 7 Tf 6 4.5 Td (2) Tj 0 -7 Td (2) Tj", "x22\n"},
      // What follows them is no part of the exponent, nor of the index below it, in any size.
      {"(s) Tj /F1 8 Tf 6.4 4.3 Td (2) Tj -0.4 -7.2 Td (x) Tj /F1 12 Tf 4 2.9 Td ( = 4) Tj",
       "sx2 = 4\n"},
      {"/F1 24 Tf (s) Tj /F1 16 Tf 12.8 8.6 Td (2) Tj -0.8 -14.4 Td (x) Tj /F1 24 Tf 8 5.8 Td "
       "( = 4) Tj",
       "sx2 = 4\n"},
      {"/F1 14 Tf 0 8 Td ($) Tj /F1 24 Tf 7.8 -8 Td (599) Tj", "$599\n"},
      {"/F1 6 Tf 0 22 Td (sofa) Tj /F1 14 Tf 0 -14 Td ($) Tj /F1 24 Tf 7.8 -8 Td (599) Tj",
       "sofa\n$599\n"},
      // The digit is 0.139 em from either word.
      {"(page   of 3) Tj /F2 12 Tf 28.356 0 Td (1) Tj", "page 1 of 3\n"},
      {"[(all\\240) -200 (levels)] TJ", "all\u00A0levels\n"},
      // Two bytes for each letter, which the font reads one by one.
      {"(Due: ) Tj <20B90039002E0035> Tj", "Due:  \u00B99.5\n"},
      {"2 Tc <0049006E00200061> Tj", "In a\n"},
      {"[(one) -250 <00740077006F>] TJ", "one two\n"},
      {"(one) Tj ) 0 -20 Td (two) Tj", "one\ntwo\n"},
      {"2 Tr (both ways) Tj", "both ways\n"},
      {"3 Tr (unseen) Tj", "unseen\n"},
      {"7 Tr (a title) Tj ET 0 0 99 99 re f BT 1 Tr 10 10 Td (a title) Tj", "a title\n"},
      {"0 1 -1 0 100 20 Tm (up we go) Tj 0 -14 Td (again) Tj", "up we go\nagain\n"},
      {"-1 0 0 -1 150 150 Tm (turned) Tj 1 0 0 1 10 10 Tm (upright) Tj", "upright\nturned\n"},
      {"0 30 Td (above) Tj 0 -14 Td (below) Tj 3 3 -3 3 10 30 Tm (NO) Tj", "above\nbelow\nNO\n"},
  };
  for (const auto& c : cases) {
    const auto page = fixtures::text_page(fmt::format("BT /F1 12 Tf 10 10 Td {} ET", c.content));
    EXPECT_EQ(open(page).extract_text(0).value(), c.text);
  }
}

// Some editors of PDF files move text there. Producers hide dots and ornaments so.
TEST(ExtractText, ReadsWordsUnderAnActualTextOfNothingButBlanks) {
  const struct {
    std::string_view told, covered, text;
  } cases[] = {
      {"( )", "(- Soup ) Tj [(of) -300 (day)] TJ", "1 - Soup of day 2\n"},
      {"(\\t\\t)", "(7) Tj (5) Tj", "1 75 2\n"},
      {"<FEFF00A0>", "/P BMC (So) Tj EMC /P BMC (up) Tj EMC", "1 Soup 2\n"},
      {"( )", "/Span << /ActualText ( ) >> BDC (So) Tj EMC (up) Tj", "1 Soup 2\n"},
      {"( )", "(o) Tj /Span << /ActualText (ffi) >> BDC (f) Tj EMC (ce) Tj", "1 office 2\n"},
      {"( )", "(tea) Tj /Span << /ActualText (\\t) >> BDC (..) Tj EMC (7) Tj", "1 tea\t7 2\n"},
      {"(\\t)", "(.......) Tj", "1 \t 2\n"},
      {"(-)", "(Soup) Tj", "1 - 2\n"},
      {"( )", "(\\(nn\\)) Tj", "1   2\n"},
      {"( )", "3 Tr (Soup) Tj 0 Tr", "1   2\n"},
  };
  for (const auto& c : cases) {
    const PdfDocument page = open(fixtures::text_page(fmt::format(
        "BT /F1 12 Tf 10 10 Td (1 ) Tj /Span << /ActualText {} >> BDC {} EMC ( 2) Tj ET", c.told,
        c.covered)));
    EXPECT_EQ(page.extract_text(0).value(), c.text) << c.covered;
  }
}

TEST(ExtractText, MeasuresType3GlyphsByTheirOwnWidths) {
  PdfBuilder pdf;
  const int glyph = pdf.add_stream("", "15 0 d0");
  const int font = pdf.add(fmt::format(
      "<< /Type /Font /Subtype /Type3 /FontMatrix [.1 0 0 .1 0 0] /FontBBox [0 0 15 10] "
      "/FirstChar 109 /LastChar 109 /Widths [15] /Encoding << /Differences [109 /m] >> "
      "/CharProcs << /m {} >> >>",
      ref(glyph)));
  pdf.add_page("BT /T 10 Tf (mmm) Tj ET", fmt::format("/Font << /T {} >>", ref(font)));
  EXPECT_EQ(open(pdf.build()).extract_text(0).value(), "mmm\n");
}

TEST(ExtractText, FollowsIdeographsThatArePlacedOneByOne) {
  const struct {
    char font_mode;
    geometry::Point step, line;
    std::string_view text;
  } cases[] = {
      {'H', {0, -10}, {-20, 0}, "東京都\n大阪府\n"},
      {'V', {10, 0}, {0, -20}, "東京都\n大阪府\n"},
      {'H', {0, -18}, {20, 0}, "東\n京\n都\n大\n阪\n府\n"},
  };
  for (const auto& c : cases) {
    std::string content = "BT /F 10 Tf ";
    for (const int line : {0, 1}) {
      for (const int i : {0, 1, 2}) {
        const geometry::Point at = geometry::Point{100, 100} + c.line * line + c.step * i;
        constexpr std::string_view kCodes[] = {"6771", "4EAC", "90FD", "5927", "962A", "5E9C"};
        content += fmt::format("1 0 0 1 {} {} Tm <{}> Tj ", at.x, at.y, kCodes[3 * line + i]);
      }
    }
    PdfBuilder pdf;
    pdf.add_page(content + "ET",
                 fmt::format("/Font << /F << /Type /Font /Subtype /Type0 /BaseFont /Ryumin-Light "
                             "/Encoding /UniJIS-UCS2-{} /DescendantFonts [<< /Type /Font "
                             "/Subtype /CIDFontType0 /BaseFont /Ryumin-Light /CIDSystemInfo "
                             "<< /Registry (Adobe) /Ordering (Japan1) /Supplement 2 >> "
                             "/FontDescriptor << /Type /FontDescriptor >> >>] >> >>",
                             c.font_mode));
    EXPECT_EQ(open(pdf.build()).extract_text(0).value(), c.text);
  }
}

// Of a table whose cells are centred. Without its rules, the label tears the text beside it.
TEST(ExtractText, SeesTheRulesOfATableHoweverTheyAreDrawn) {
  const auto text = [](std::string_view rules, bool is_turned) {
    PdfBuilder pdf;
    pdf.add_page(
        fmt::format("{} {} BT /F 8 Tf 12 117 Td (Grey box) Tj 48 5 Td (Tests of modules) Tj "
                    "0 -10 Td (and their state) Tj ET",
                    is_turned ? "0 1 -1 0 200 0 cm" : "", rules),
        "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >>",
        is_turned ? "/Rotate 90" : "");
    return open(pdf.build()).extract_text(0).value();
  };
  const std::string torn = text("", false);
  const std::pair<std::string, bool> cases[] = {
      {"10 132 180 .5 re f 10 104 180 .5 re f", true},
      {"10 132 m 190 132 l 190 104 m 10 104 l S", true},
      {"10 104 40 28 re S 50 104 140 28 re S", true},
      {"10 132 m 10 104 l 190 104 l 190 132 l s", true},
      {"[1 1] 0 d 10 132 m 50 132 l S 10 104 m 50 104 l S 50 132 m 190 132 l S 50 104 m 190 104 l "
       "S",
       true},
      {"q 10 104 180 28 re W n .9 g 0 0 200 200 re f Q", true},
      {"q 10 104 180 28 re W n 0 0 200 200 re n Q", false},
      {"q 0 0 50 50 re W n 10 104 180 28 re f Q", false},
      {"10 132 180 .5 re f 100 104 90 .5 re f", false},
  };
  for (const auto& [rules, tell_the_row] : cases) {
    for (const bool is_turned : {false, true}) {
      EXPECT_EQ(text(rules, is_turned),
                tell_the_row ? "Grey box\nTests of modules\nand their state\n" : torn)
          << rules << is_turned;
    }
  }
}

TEST(SearchText, SpellsOutLigatures) {
  PdfBuilder pdf;
  pdf.add_page("BT /F 12 Tf 10 10 Td (e\\001cient) Tj ET",
               "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica "
               "/Encoding << /Differences [1 /ffi] >> >> >>");
  const PdfDocument document = open(pdf.build());
  for (const char* query : {"Efficient", "e\uFB03c", "EF\uFB01"}) {
    EXPECT_EQ(document.search_text(query).size(), 1U) << query;
  }
}

TEST(SearchText, FindsWordsWhoseLettersArePlacedOneByOne) {
  const PdfDocument document = open(
      fixtures::text_page("BT /F1 12 Tf 10 30 Td [(N) -200 (o) -200 ( ) -200 (7) -200 (-) -200 "
                          "(1)] TJ 0 -20 Td [(a) -250 (part) -250 (I) -250 (like)] TJ "
                          "0 50 Td (94 ) Tj 13.7 0 Td (73) Tj 0 20 Td 2.4 Tc (5-fold 6-) Tj "
                          "0 20 Td (8:) Tj 0 Tc (30) Tj ET"));
  const struct {
    std::string_view query;
    size_t pages;
  } cases[] = {{"no 7-1", 1}, {"N o 7 - 1", 1}, {"a part I like", 1}, {"apart", 0}, {"Ilike", 0},
               {"9473", 1},   {"5-fold", 1},    {"5 - fold 6 -", 1},  {"8:", 1},    {"8 : 30", 1}};
  for (const auto& c : cases) {
    EXPECT_EQ(document.search_text(c.query).size(), c.pages) << c.query;
  }
}

TEST(SearchText, TakesBlanksAroundAZeroWidthCharacterForOne) {
  const PdfDocument document = open(fixtures::text_page(
      "BT /F1 12 Tf 10 30 Td (one ) Tj /Span << /ActualText <FEFF200B> >> BDC ( ) Tj EMC (two) Tj "
      "ET"));
  EXPECT_EQ(document.search_text("one two").size(), 1U);
}

TEST(SearchText, FindsNumbersAsTheyAreSeenAmongLettersFromTheRight) {
  PdfBuilder pdf;
  // Arabic digits from "a" on, and an alef. One date stands in a line of its own.
  pdf.add_page(
      "BT /F 9 Tf 15 TL 10 80 Td (2022-07-23 e) ' (\\(021\\) 555-01 e) ' (cb-ad e) ' "
      "(1999/12/31) ' (4 e) ' ET",
      "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 97 "
      "/LastChar 101 /Widths [500 500 500 500 500] /Encoding << /Differences [97 /afii57392 "
      "/afii57393 /afii57394 /afii57395 /afii57415] >> >> >>");
  const PdfDocument document = open(pdf.build());
  const struct {
    std::string_view query;
    size_t pages;
  } cases[] = {{"2022-07-23", 1},
               {"(021) 555-01", 1},
               {"٢١-٠٣", 1},
               {"1999/12/31", 1},
               {"31/12/1999", 0},
               {"2022-23-07", 0},
               // The end of a line and the start of the next one, as they are drawn.
               {"31 4", 0}};
  for (const auto& c : cases) {
    EXPECT_EQ(document.search_text(c.query).size(), c.pages) << c.query;
  }
}

TEST(SearchText, FindsNumbersAndSignsBesideLatinWordsAmongLettersFromTheRight) {
  // Lines as they are seen from left to right: with Hebrew letters, with Arabic ones and without.
  constexpr std::string_view kHebrew =
      "/Span << /ActualText <FEFF05D005D105D205D305D405D5> >> BDC (o) Tj EMC T*";
  constexpr std::string_view kArabic =
      "/Span << /ActualText <FEFF0627062806290628> >> BDC (o) Tj EMC T*";
  const PdfDocument document = open(
      fixtures::text_page(fmt::format("BT /F1 9 Tf 15 TL 10 70 Td (GB 5 ) Tj {0} (A 12-14 ) Tj {0} "
                                      "(Tel 1234567-03+ ) Tj {1} (PM 7, 654-321) Tj T* "
                                      "[(x) -250 (=) -250 (y )] TJ {0} ET",
                                      kHebrew, kArabic)));
  const struct {
    std::string_view query;
    size_t pages;
  } cases[] = {{"5 GB", 1},  {"GB 5", 1},       {"ו 5 GB", 1},          {"12-14 A", 1},
               {"14-12", 0}, {"03-1234567", 1}, {"+03-1234567 tel", 1}, {"ب +03-1234567", 1},
               {"PM 7", 1},  {"7 PM", 0},       {"321-654", 0},         {"ו x = y", 1}};
  for (const auto& c : cases) {
    EXPECT_EQ(document.search_text(c.query).size(), c.pages) << c.query;
  }
}

TEST(SearchText, FindsANumberOnBothSidesOfALatinWordOnAnEnglishPage) {
  // The stop tells that the upper line with Hebrew letters starts on the right.
  const PdfDocument document = open(fixtures::text_page(fmt::format(
      "BT /F1 9 Tf 10 40 Td (An English page) Tj 20 -15 Td (.) Tj {1} ( GB 5 ) Tj {0} ( 8) Tj "
      "20 -15 Td (GB 7 ) Tj {0} ET",
      "/Span << /ActualText <FEFF05D005D105D2> >> BDC (o) Tj EMC",
      "/Span << /ActualText <FEFF05D305D405D5> >> BDC (o) Tj EMC")));
  for (const char* query : {"ג GB 5 ד", "ג 5 GB ד", "ו GB 5 8", "GB 7 א", "ג 7 GB"}) {
    EXPECT_EQ(document.search_text(query).size(), 1U) << query;
  }
}

TEST(ExtractText, ReportsWhereAndHowASpanIsDrawn) {
  const auto page = fixtures::text_page("BT /F1 10 Tf 1 0 0 rg 0 2 -2 0 50 30 Tm (Hi) Tj ET");
  const text::TextSpan span = open(page).extract_text_blocks(0).value().at(0).spans.at(0);
  EXPECT_EQ(span.x, 50);
  EXPECT_EQ(span.y, 30);
  EXPECT_NEAR(span.font_size, 20, 1e-4);
  EXPECT_NEAR(span.width, (0.722 + 0.25) * 20, 1e-4);  // "i" counts for a quarter em
  EXPECT_EQ(span.appearance->font_name, "Helvetica");
  EXPECT_EQ(span.appearance->color, (std::array<uint8_t, 4>{255, 0, 0, 255}));
  EXPECT_EQ(span.appearance->char_boxes.size(), 2U);
}

// The letters are أ, و and a thin ا, "c" is a thin blank, and "f" a fatha. The texts of
// "h" and "i" are marks that stand on a blank. In the font G, "f" is a shadda.
PdfDocument with_arabic_letters(std::string_view content) {
  PdfBuilder pdf;
  const int texts = pdf.add_stream("", "1 beginbfchar <69> <0020064E> endbfchar");
  pdf.add_page(fmt::format("BT /F 10 Tf {} ET", content),
               "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 97 "
               "/LastChar 105 /Widths [250 500 100 80 500 0 500 300 300] /Encoding << /Differences "
               "[42 /bullet 97 /uni0623 /uni0648 /space /uni0627 /e /uni064E /uni0662 /uniFC60] >> "
               "/ToUnicode " +
                   ref(texts) +
                   " >> /G << /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 102 "
                   "/LastChar 102 /Widths [0] /Encoding << /Differences [102 /uni0651] >> >> >>");
  return open(pdf.build());
}

// The blank beside the word is drawn after it, less than half an em from the last letter. Latin
// words go on after such a blank, even below a bullet that was drawn from the right.
TEST(ExtractText, KeepsAWordTogetherWhoseLettersAreDrawnFromTheRight) {
  const struct {
    std::string_view content, spans;
  } cases[] = {
      {"15 10 Td (a) Tj -5 0 Td (b) Tj 7.5 0 Td ( ) Tj", "و|أ| |"},
      {"90 10 Td (2) Tj -80 0 Td (*) Tj 10 0 Td [(one ) -100 (two)] TJ", "•|one two|2|"},
  };
  for (const auto& c : cases) {
    const auto blocks = with_arabic_letters(c.content).extract_text_blocks(0).value();
    std::string spans;
    for (const text::TextSpan& span : blocks.at(0).spans) spans += span.text + "|";
    EXPECT_EQ(spans, c.spans);
  }
}

// The copy of a letter can lie where the next letter ends, or the blank after the word.
TEST(ExtractText, LeavesOutABoldCopyThatIsDrawnFromTheRight) {
  const struct {
    std::string_view word, text;
  } cases[] = {
      {"(b) Tj -1 0 Td (d) Tj -5 0 Td (b) Tj -2.5 0 Td (a) Tj", "واوأ\n"},
      {"(b) Tj -5 0 Td (b) Tj -2.5 0 Td (a) Tj -2.78 0 Td ( ) Tj", "ووأ\n"},
      {"(b) Tj -5 0 Td (b) Tj -2.5 0 Td (a) Tj -2.78 0 Td (:) Tj -2.78 0 Td ( ) Tj", "ووأ:\n"},
  };
  for (const auto& c : cases) {
    const PdfDocument page = with_arabic_letters(fmt::format(
        "1 0 0 1 50 50 Tm {0} /Span << /ActualText () >> BDC 1 0 0 1 50.3 50 Tm {0} EMC", c.word));
    EXPECT_EQ(page.extract_text(0).value(), c.text);
  }
}

// Office programs do so, and start each part with a blank below its first letter.
TEST(ExtractText, JoinsAWordThatIsDrawnInPartsFromTheRight) {
  const struct {
    std::string_view parts, text;
  } cases[] = {
      {"(b) Tj -7.5 0 Td -1 Tc (c) Tj 0 Tc (ab) Tj -7.5 0 Td -1 Tc (c) Tj 0 Tc (ab) Tj", "ووأوأ\n"},
      {"(b) Tj -6.7 0 Td [(c) 180 (ab)] TJ -7.5 0 Td [(c) 180 (ab)] TJ", "ووأوأ\n"},
      {"(b) Tj -6.1 0 Td [(c) 240 (ab)] TJ -7.5 0 Td [(c) 240 (ab)] TJ", "ووأوأ\n"},
      // The blank stands between both letters, or in a line of its own.
      {"(b) Tj -1 0 Td [(c) 180 (d)] TJ", "و ا\n"},
      {"(b) Tj -1 0 Td [(c) 140 (d)] TJ", "و ا\n"},
      {"(b) Tj 0 -15 Td (c) Tj 0 -15 Td (ab) Tj", "و\n\nوأ\n"},
  };
  for (const auto& c : cases) {
    const PdfDocument page = with_arabic_letters(fmt::format("30 50 Td {}", c.parts));
    EXPECT_EQ(page.extract_text(0).value(), c.text);
    EXPECT_EQ(page.search_text("ووأوأ").size(), c.text == "ووأوأ\n" ? 1U : 0U);
  }
}

TEST(ExtractText, ReadsAMarkOnceThatIsFilledAndStroked) {
  for (const std::string_view shown :
       {"2 Tr (fbfa) Tj", "(fb) Tj 0 0 Td (fb) Tj 5 0 Td (fa) Tj 0 0 Td (fa) Tj"}) {
    const PdfDocument page = with_arabic_letters(fmt::format("50 50 Td {}", shown));
    EXPECT_EQ(page.extract_text(0).value(), "أ\u064Eو\u064E\n");
  }
  const PdfDocument page = with_arabic_letters("50 50 Td (f) Tj /G 10 Tf (f) Tj /F 10 Tf (b) Tj");
  EXPECT_EQ(page.extract_text(0).value(), "و\u0651\u064E\n");
}

// Its digits are drawn from the left, all letters from the right.
TEST(ExtractText, KeepsAMarkOnTheFirstLetterAfterANumber) {
  for (const std::string_view letter_and_mark : {"bf", "fb"}) {
    const PdfDocument page = with_arabic_letters(
        fmt::format("80 50 Td (a) Tj -5 0 Td (b) Tj -3 0 Td ( ) Tj -10 0 Td (gg) Tj -3 0 Td ( ) Tj "
                    "-5 0 Td ({}) Tj -2.5 0 Td (a) Tj",
                    letter_and_mark));
    EXPECT_EQ(page.extract_text(0).value(), "أو ٢٢ و\u064Eأ\n");
  }
}

TEST(ExtractText, KeepsAMarkOnItsLetterWhereLettersAreDrawnFromTheRight) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      // The right half of the word comes last.
      {"55 50 Td (a) Tj -5 0 Td (b) Tj 10 0 Td (bf) Tj -2.5 0 Td (a) Tj", "و\u064Eأأو\n"},
      // The dot of the letter is a glyph of its own.
      {"55 50 Td (b) Tj -2.5 0 Td (a) Tj -5 0 Td /Span << /ActualText <FEFF0648> >> BDC (b) Tj "
       "4 -2 Td (c) Tj EMC -4 2 Td (f) Tj -2.5 0 Td (a) Tj",
       "وأو\u064Eأ\n"}};
  for (const auto& [content, text] : cases) {
    EXPECT_EQ(with_arabic_letters(content).extract_text(0).value(), text) << content;
  }
}

// Two numbers would be read the other way round, as the line comes from the right.
TEST(ExtractText, JoinsADateWhoseSlashCoversABlank) {
  const struct {
    std::string_view parts, text;
  } cases[] = {
      {"(ba) Tj -30 0 Td [(c) 180 (/05/17)] TJ -23.04 0 Td (1380) Tj", "أو 1380/05/17\n"},
      // The blank is seen, or the gap before it.
      {"(1) Tj 1 0 0 rg ( /2) Tj", "1 /2\n"},
      {"(see) Tj 1 0 0 rg 19 0 Td [(c) 180 (/tmp/)] TJ", "see /tmp/\n"},
  };
  for (const auto& c : cases) {
    const PdfDocument page = with_arabic_letters(fmt::format("80 50 Td {}", c.parts));
    EXPECT_EQ(page.extract_text(0).value(), c.text);
  }
}

// A mark belongs to the last letter of its word, whatever stands right beside that.
TEST(ExtractText, KeepsAMarkOnALetterThatCoversABlank) {
  const struct {
    double width;
    std::string_view next, text;
  } cases[] = {
      {6.67, "X", "أأو\u064E X\n"},
      {5.56, "5", "أأو\u064E 5\n"},
      {22.78, "X \\(X\\)", "أأو\u064E X (X)\n"},
      {21.68, "X [X]", "أأو\u064E X [X]\n"},
      {5, "b", "أأو\u064Eو\n"},
  };
  for (const auto& c : cases) {
    const PdfDocument page = with_arabic_letters(
        fmt::format("49.2 50 Td [(c) 180 (fbaa)] TJ {} 0 Td ({}) Tj", -0.8 - c.width, c.next));
    EXPECT_EQ(page.extract_text(0).value(), c.text);
  }
}

// Office programs draw all letters from the left, each after its marks.
TEST(ExtractText, KeepsAMarkForTheLetterThatIsDrawnNext) {
  const struct {
    std::string_view content, text;
  } cases[] = {
      // Where the blanks of the line come first, the first letter stands to their left.
      {"(c) Tj -60 0 Td (b) Tj 5 0 Td (fa) Tj", " أ\u064Eو\n"},
      {"(c) Tj -5 0 Td (b) Tj 8 0 Td (fa) Tj", "أ\u064E و\n"},
      // Words from the right: with a blank before each, without one, and in parts that cover one.
      {"(cbfa) Tj -8.5 0 Td (cbfa) Tj", "أ\u064Eو أ\u064Eو\n"},
      {"(a) Tj -10 0 Td (bfa) Tj", "أ أ\u064Eو\n"},
      {"(b) Tj -2.5 0 Td (a) Tj -15 0 Td (bafb) Tj", "وأ و\u064Eأو\n"},
      {"(a) Tj -5 -15 Td (bfa) Tj", "أ\nأ\u064Eو\n"},
      {"(a) Tj -5 0 Td [(c) 100 (b)] TJ -15 0 Td (bfa) Tj", "أو أ\u064Eو\n"},
      // Letters that are drawn out start a little before the last one.
      {"(b) Tj 5 0 Td (a) Tj -.3 0 Td (b) Tj 5 0 Td (fa) Tj", "أ\u064Eوأو\n"},
      // Two marks with a text of their own.
      {"(b) Tj 5 0 Td /Span << /ActualText <FEFF0651> >> BDC [(f) -100 (f)] TJ EMC [100 (a)] TJ",
       "أ\u0651و\n"},
  };
  for (const auto& c : cases) {
    const PdfDocument page = with_arabic_letters(fmt::format("80 50 Td {}", c.content));
    EXPECT_EQ(page.extract_text(0).value(), c.text) << c.content;
  }
}

// Office programs do so. "L" is a ligature with the text ت, and "K" the letter ک; "r", "t", "n" and
// "v" are ر, ت, ن and a vowel sign without a width.
TEST(ExtractText, ReadsTheDotsOfALigatureAsItsOtherLetter) {
  const struct {
    std::string_view content, text;
  } cases[] = {
      {"[-500 (r) 500 (LK)] TJ", "کتر\n"},
      {"5 7.4 Td (r) Tj ET BT 50 50 Td (LK) Tj", "کتر\n"},
      {"(K) Tj 0 0 Td 3 Ts [-500 (r)] TJ 0 Ts [500 (L)] TJ (K) Tj", "کترک\n"},
      // The left ones tell the second letter.
      {"[-200 (r) -500 (n) 700 (LK)] TJ", "کتر\n"},
      {"[-700 (n) 500 (r) 200 (LK)] TJ", "کتر\n"},
      {"[-200 (t) -500 (n) 700 (LK)] TJ", "کنت\n"},
      // Too high, beside it, without one, or before a text that counts as it is.
      {"5 7.6 Td (r) Tj -5 -7.6 Td (LK) Tj", "ر\nکت\n"},
      {"[100 (r) -100 (LK)] TJ", "کتر\n"},
      {"(LK) Tj 0 -15 Td (r) Tj", "کت\nر\n"},
      {"[-500 (r) 500] TJ /Span << /ActualText <FEFF062A> >> BDC (L) Tj EMC (K) Tj", "کتر\n"},
      {"[-200 (v) -500 (r) 700 (LK)] TJ", "کتر\uFC60\n"},
      // No dots, but letters whose widths are missing.
      {"[-500 (r) 500 (K)] TJ", "رک\n"},
      {"1 Tc [(n) -350 (t)] TJ", "تن\n"},
      {"-.5 Tc [(n) -400 (t)] TJ", "ت ن\n"},
      {"( ) Tj ET BT 57 50 Td (n) Tj ET BT 63 50 Td (t) Tj ET BT 70 50 Td (t) Tj", "ت ت ن\n"},
  };
  for (const auto& c : cases) {
    PdfBuilder pdf;
    pdf.add_page(fmt::format("BT /F 10 Tf 50 50 Td {} ET", c.content),
                 "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar 75 "
                 "/LastChar 118 /Widths [500 1000] /FontDescriptor << /Type /FontDescriptor "
                 "/MissingWidth 0 >> /Encoding << /Differences [75 /uni06A9 /uni062A 110 /uni0646 "
                 "114 /uni0631 116 /uni062A 118 /uniFC60] >> >> >>");
    const PdfDocument page = open(pdf.build());
    EXPECT_EQ(page.extract_text(0).value(), c.text) << c.content;
  }
}

// "a" is the letter क, and "b" its sign ु, which has no width though its ink does: half an em.
PdfDocument with_signs(std::string_view content) {
  PdfBuilder pdf;
  const int texts =
      pdf.add_stream("",
                     "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange "
                     "<61> <63> [<0915> <0941> <0020>] endbfrange");
  pdf.add_page(fmt::format("BT /F 10 Tf 50 50 Td {} ET", content),
               fmt::format("/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica "
                           "/FirstChar 97 /LastChar 99 /Widths [500 0 250] /ToUnicode {} >> >>",
                           ref(texts)));
  return open(pdf.build());
}

// Wherever the sign is drawn, the gap counts from the end of the letter.
TEST(ExtractText, KeepsASignWithoutAWidthOnItsLetter) {
  const struct {
    std::string_view content, text;
  } cases[] = {
      {"[(a) 600 (b) -850 (a)] TJ", "कु क\n"},
      {"[(a) 600 (b) -600 (a)] TJ", "कुक\n"},
      {"(a) Tj 0 -5 Td (b) Tj 7.5 5 Td (a) Tj", "कु क\n"},
      {"(a) Tj -2 0 Td (b) Tj .3 0 Td (b) Tj 9.2 0 Td (a) Tj", "कु क\n"},
      // It can be drawn past the letter, which then ends there.
      {"[(a) -400 (b) (a)] TJ", "कुक\n"},
      {"[(a) -400 (b) -600 (a)] TJ", "कु क\n"},
      {"/Span << /ActualText <FEFF09150941> >> BDC [(a) -400 (b)] TJ EMC (a) Tj", "कुक\n"},
      // Letters make room for the ink.
      {"[(ab) -450 (a)] TJ", "कुक\n"},
      {"[(ab) -550 (a)] TJ", "कु क\n"},
      {"[(a) -700 (b)] TJ", "क ु\n"},
      {"(a) Tj 0 -15 Td (b) Tj", "क\nु\n"},
      // Letter-spaced.
      {"[(ab) -900 (ab) -900 (c) -900 (ab) -900 (ab)] TJ", "कुकु कुकु\n"},
      {"[(ab) -200 (ab) -200 (ab) -200 (a) -200 (a)] TJ", "कुकुकुकक\n"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(with_signs(c.content).extract_text(0).value(), c.text) << c.content;
  }
}

TEST(ExtractText, ReadsAllSignsOnALetterHoweverManyThereAre) {
  std::string drawn, text;
  for (int i = 0; i < 2000; ++i) {
    drawn += i % 2 == 0 ? "(b) 150 " : "(b) -150 ";  // apart, or they would count as copies
    text += "ु";
  }
  const PdfDocument page = with_signs(fmt::format("[(a) 300 {}] TJ", drawn));
  EXPECT_EQ(page.extract_text(0).value(), "क" + text + "\n");
}

// Browsers draw Arabic so. The marks are those of the letters "a" and "b" there.
TEST(ExtractText, ReadsALetterWhoseMarkIsDrawnFirst) {
  const struct {
    std::string_view first, second, text;
  } cases[] = {
      {"(f) Tj 0 0 Td (b) Tj", "9 4 Td (f) Tj -4 -4 Td (a) Tj", "أ\u064Eو\u064E\n"},
      // Marks with a width.
      {"(h) Tj 0 0 Td (b) Tj", "9 4 Td (i) Tj -4 -4 Td (a) Tj", "أ\u064Eو\u064E\n"},
      // No letter follows.
      {"(b) Tj", "5 0 Td (f) Tj", "أ\u064Eو\u064E\n"},
      {"(b) Tj", "9 0 Td (f) Tj", "أ\u064E و\u064E\n"},
      {"(f) Tj", "20 0 Td (a) Tj", "أ\u064E و\u064E\n"},
      // Letters that climb.
      {"(b) Tj", "5 1 Td (f) Tj 0 5 Td (a) Tj", "أ\u064Eو\u064E\n"},
      // The last letter is in the line above.
      {"(b) Tj", "0 -7 Td (f) Tj 0 -6 Td (a) Tj EMC /Span << /ActualText <FEFF0648> >> BDC (b) Tj",
       "و\u064E\nوأ\u064E\n"},
      // Each is drawn twice, to look bold.
      {"(f) Tj 0 0 Td (b) Tj EMC /Span << /ActualText <FEFF0648064E> >> BDC (f) Tj .3 0 Td (b) Tj",
       "5 0 Td (f) Tj EMC /Span << /ActualText <FEFF0623064E> >> BDC .3 0 Td (f) Tj",
       "أ\u064Eو\u064E\n"},
  };
  for (const auto& c : cases) {
    const PdfDocument page = with_arabic_letters(
        fmt::format("50 50 Td /Span << /ActualText <FEFF0648064E> >> BDC {} EMC "
                    "/Span << /ActualText <FEFF0623064E> >> BDC {} EMC",
                    c.first, c.second));
    EXPECT_EQ(page.extract_text(0).value(), c.text) << c.second;
  }
}

// Searching all of the line for Arabic letters at each blank would reach the limit of work.
TEST(ExtractText, ReadsALongLineAfterABulletThatIsDrawnFromTheRight) {
  std::string words;
  for (int i = 0; i < 200'000; ++i) words += "(a ) -100 ";
  const PdfDocument page = open(fixtures::text_page(
      fmt::format("BT /F1 .0004 Tf 90 90 Td (a) Tj -80 0 Td (\\225) Tj [{}] TJ ET", words)));
  EXPECT_TRUE(page.extract_text(0).value().starts_with("•a a a "));
}

TEST(ExtractText, SplitsASpanThatHasAnotherInAGap) {
  for (const std::string_view text : {"(ab) -490 (cde)", "(ab ) -212 (cde)"}) {
    const auto page = fixtures::text_page(
        fmt::format("BT /F1 10 Tf 50 30 Td [{}] TJ 1 0 0 rg 11.12 0 Td (-) Tj ET", text));
    const auto spans = open(page).extract_text_blocks(0).value().at(0).spans;
    ASSERT_EQ(spans.size(), 3U);
    EXPECT_EQ(spans[1].text, "-");
    EXPECT_EQ(spans[2].text, "cde");
    EXPECT_NEAR(spans[0].width, 5.56 + 5.56, 1e-4);
    EXPECT_EQ(spans[0].appearance->char_boxes.size(), 2U);
    // With room for the whole line in each part, a short file would fill the memory.
    EXPECT_EQ(spans[0].appearance->char_boxes.capacity(), 2U);
    EXPECT_NEAR(spans[2].x, 50 + 11.12 + 4.9, 1e-4);
    EXPECT_NEAR(spans[2].width, 5 + 5.56 + 5.56, 1e-4);
    EXPECT_NEAR(spans[2].appearance->transform.e, spans[2].x, 1e-4);
    EXPECT_EQ(spans[2].appearance->char_boxes.size(), 3U);
  }
}

TEST(SearchText, FindsWhatIsPrintedForWhatIsTyped) {
  // The codes are UTF-16, and vowel points have no width. Right-to-left letters are drawn from the
  // left, the last one first.
  const auto page = [](std::string_view text) {
    std::u32string shown = support::to_utf32(text);
    if (support::has_right_to_left_letters(text)) std::ranges::reverse(shown);
    PdfBuilder pdf;
    const int texts = pdf.add_stream("",
                                     "1 begincodespacerange <0000> <FFFF> endcodespacerange "
                                     "1 beginbfrange <0000> <FFFF> <0000> endbfrange");
    const std::string codes = support::to_hex(support::to_utf16be(support::to_utf8(shown)));
    const size_t line_end = std::min(codes.find("000a"), codes.size());
    pdf.add_page(
        fmt::format("BT /F 5 Tf 7 TL 10 80 Td <{}> Tj T* <{}> Tj ET", codes.substr(0, line_end),
                    codes.substr(std::min(line_end + 4, codes.size()))),
        "/Font << /F << /Type /Font /Subtype /Type0 /BaseFont /Arial /Encoding /Identity-H "
        "/DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /Arial "
        "/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> /W [1456 1465 0 "
        "1473 1474 0 1611 1631 0] >>] "
        "/ToUnicode " +
            ref(texts) + " >> >>");
    return open(pdf.build());
  };
  const struct {
    std::string_view shown;
    std::vector<std::string_view> found, missed;
  } cases[] = {
      {"O’Brien – „gut“ 5 µm", {"o'brien - \"GUT\" 5 μm", "O‘Brien"}, {"-", "'", "\""}},
      {"Ｎｏ．１２", {"no.12"}, {"."}},
      {"Iğdır İznik", {"iğdir", "IĞDIR iznik", "i\u0307znik"}, {}},
      // One letter is written for two that are told apart.
      {"علی", {"علي", "على"}, {}},
      {"علي", {"علی"}, {"على"}},
      {"ב־צה״ל", {"ב-צה\"ל"}, {"\""}},
      {"٧ ك", {"ک 7", "ک ۷"}, {}},
      // Only beside Latin letters and digits, and in one line.
      {"2018 年 3 月 中 文", {"2018年3月", "2018 年3 月", "年 "}, {"中文", "月中"}},
      {"7\n日语", {"7 日"}, {"7日"}},
      // Blanks lie in the cells of wide signs.
      {"5%（税込）： 3", {"5% (税込): 3", "5%(税込) :3", "税込）：3"}, {"5 %", "税込 3", "("}},
      {"電話:03", {"電話:03"}, {"電話: 03"}},
      {"日语 7 A", {"语7 a"}, {"7a"}},
      {"بناءً على", {"بناء على", "بناءً على", "ً"}, {"بناءعلى"}},
      {"شكرًا", {"شكراً", "شكرا"}, {"ِ"}},
      {"שָׁלוֹם", {"שלום", "שָׁלוֹם"}, {"שִלום"}},
      {"שלום", {"שלום"}, {"שָׁלוֹם", "ָ", "\x0E", "\x1F"}},
  };
  for (const auto& c : cases) {
    const PdfDocument document = page(c.shown);
    for (const std::string_view term : c.found) {
      EXPECT_EQ(document.search_text(term).size(), 1U) << term << " in " << c.shown;
    }
    for (const std::string_view term : c.missed) {
      EXPECT_TRUE(document.search_text(term).empty()) << term << " in " << c.shown;
    }
  }
}

// Every place on the page starts like the text that is sought.
TEST(SearchText, CountsTheWorkOnRepeatedLetters) {
  const std::string letters(30'000, 'a');
  const std::string query = letters + "b";
  const auto page = [&](std::string_view end) {
    return open(fixtures::text_page(
        fmt::format("BT /F1 .001 Tf 1 TL 10 90 Td ({0}{1}) Tj T* ({0}) Tj ET", letters, end)));
  };
  const support::WorkLimit limit(200'000'000);
  EXPECT_TRUE(page("").search_text(query).empty());
  // A word that goes on in the next line is compared letter by letter.
  EXPECT_THROW((void)page("-").search_text(query), support::WorkLimitExceeded);
}

TEST(Metadata, DecodesEachKindOfTextString) {
  const struct {
    std::string_view bytes, text;
  } cases[] = {{{"\xFE\xFF\0H\0i\0", 7}, "Hi"},   {{"\xFE\xFF\xD8\0", 4}, "\uFFFD"},
               {{"\xFF\xFEH\0\xA9\3i", 7}, "HΩ"}, {{"\xFF\xFE\0\xD8i\0", 6}, "\uFFFDi"},
               {"\xEF\xBB\xBF\xC3\xA9", "é"},     {"\xC3\xA9", "é"},
               {"\xE9\x84\x80", "\u9100"},        {"\x84 \xE9", "— é"}};
  for (const auto& c : cases) EXPECT_EQ(bytes_to_string(support::as_bytes(c.bytes)), c.text);
}

TEST(Metadata, FindsThePagesThatBookmarksLeadTo) {
  const std::pair<std::string_view, std::optional<size_t>> cases[] = {
      {"/Dest [4 0 R /Fit]", 1},
      {"/Dest [1 /Fit]", 1},
      {"/Dest (deep)", 1},
      {"/Dest /old", 1},
      {"/A << /S /GoTo /D [4 0 R /XYZ 0 0 0] >>", 1},
      {"/A << /S /GoTo /D (direct) >>", 0},
      {"/A << /S /Named /N /LastPage >>", 1},
      {"/A << /S /GoToR /F (other.pdf) /D [1 /Fit] >>", std::nullopt},
      {"/A << /S /URI /URI (http://example.org) >>", std::nullopt},
      {"/Dest [1 0 R /Fit]", std::nullopt},
      {"/Dest [2 /Fit]", std::nullopt},
      {"/Dest (unknown)", std::nullopt},
      {"", std::nullopt},
  };
  for (const auto& [entries, page] : cases) {
    PdfBuilder pdf;
    for (int i = 0; i < 2; ++i) pdf.add("<< /Type /Page >>");
    pdf.set(2, "<< /Type /Pages /Kids [3 0 R 4 0 R] >>");
    pdf.catalog_entries = fmt::format(
        "/Dests << /old << /D [4 0 R /Fit] >> >>"
        "/Names << /Dests << /Kids [<< /Names [(deep) << /D [4 0 R /Fit] >>] >>"
        "                           << /Names [(direct) [3 0 R /Fit]] >>] >> >>"
        "/Outlines << /First << /Title (T) {} >> >>",
        entries);
    EXPECT_EQ(open(pdf.build()).bookmarks().at(0).page, page) << entries;
  }
}

TEST(Metadata, FindsEachNameWithoutReadingAllNamesAnew) {
  constexpr int kCount = 4000;
  PdfBuilder pdf;
  pdf.add_page("");
  std::string names;
  for (int i = 0; i < kCount; ++i) {
    names += fmt::format("/name{} [0 /Fit] ", i);
    pdf.add(fmt::format("<< /Dest /name{} /Next {} >>", i, ref(pdf.next_number() + 1)));
  }
  pdf.catalog_entries = fmt::format("/Dests {} /Outlines << /First {} >>",
                                    ref(pdf.add("<< " + names + " >>")), ref(5));
  const PdfDocument document = open(pdf.build());
  const support::WorkLimit limit(200'000'000);
  EXPECT_EQ(document.bookmarks().at(kCount - 1).page, 0U);
}

TEST(Metadata, ReadsALongOutlineThatLoops) {
  PdfBuilder pdf;
  pdf.add_page("");
  const int first = pdf.next_number();
  for (int i = 0; i < 1000; ++i) {
    pdf.add(fmt::format("<< /Title ({}) /First {} /Next {} >>", i, ref(first),
                        ref(first + (i + 1) % 1000)));
  }
  pdf.catalog_entries = fmt::format("/Outlines << /First {} >>", ref(first));
  const std::vector<BookmarkItem> outline = open(pdf.build()).bookmarks();
  ASSERT_EQ(outline.size(), 1000U);
  EXPECT_EQ(outline.back().title, "999");
  EXPECT_TRUE(outline.back().children.empty());
}

TEST(Metadata, BoundsTheTitlesOfAnOutline) {
  PdfBuilder pdf;
  pdf.add_page("");
  const int title = pdf.add("(" + std::string(1 << 20, 'x') + ")");
  pdf.catalog_entries = fmt::format("/Outlines << /First {} >>", ref(pdf.next_number()));
  for (int i = 0; i < 100; ++i) {
    pdf.add(fmt::format("<< /Title {} /Next {} >>", ref(title), ref(pdf.next_number() + 1)));
  }
  EXPECT_EQ(open(pdf.build()).bookmarks().size(), 64U);
}

TEST(Render, KeepsToThePixelBudget) {
  PdfBuilder pdf;
  pdf.add_page("", "", "/MediaBox [0 0 612 792]");
  const auto page = open(pdf.build()).render_page(0, {.max_pixels = 1'000'000, .dpi = 300}).value();
  EXPECT_EQ(page.width(), 879);
  EXPECT_EQ(page.height(), 1138);
}

// Each is as wide and high as it says.
PdfDocument with_square_pages(const std::vector<int>& sides) {
  PdfBuilder pdf;
  const int font = pdf.add("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>");
  for (const int side : sides) {
    pdf.add_page(fmt::format("BT /F 9 Tf ({}) Tj ET", side), "/Font << /F " + ref(font) + " >>",
                 fmt::format("/MediaBox [0 0 {0} {0}]", side));
  }
  return open(pdf.build());
}

TEST(WholeDocument, IsDrawnAndSearchedInOrder) {
  std::vector<int> sides(100);
  std::iota(sides.begin(), sides.end(), 100);
  const PdfDocument document = with_square_pages(sides);
  const auto pages = document.render_all({.dpi = 72}).value();
  const auto width = [](const RenderedPage& page) { return page.width(); };
  EXPECT_TRUE(std::ranges::equal(pages, sides, {}, width));
  EXPECT_EQ(document.search_text("9"), (std::vector<size_t>{9, 19, 29, 39, 49, 59, 69, 79, 89, 90,
                                                            91, 92, 93, 94, 95, 96, 97, 98, 99}));
}

TEST(WholeDocument, FailsAsItsFirstPageDoesThatFails) {
  constexpr int kTooLarge = 20'000;
  const auto render = [](const std::vector<int>& sides, size_t pages_with_memory) {
    const auto allocate = [&](size_t size) -> std::shared_ptr<void> {
      if (pages_with_memory-- == 0) throw std::range_error("no memory");
      return std::make_shared<std::byte[]>(size);
    };
    return with_square_pages(sides).render_all({.dpi = 72, .allocate = allocate});
  };
  EXPECT_TRUE(render({9, 9, 9}, 3));
  EXPECT_FALSE(render({9, kTooLarge, 9}, 1));
  EXPECT_THROW((void)render({9, 9, kTooLarge}, 1), std::range_error);
  const support::WorkLimit limit(1'000'000);
  EXPECT_THROW((void)render({9, 2000, 9}, 2), support::WorkLimitExceeded);
}

TEST(Limits, AStreamOverTheLimitFailsOnlyTheCarefulCalls) {
  // Object 3 has 200 bytes, and object 4 has 60.
  for (const std::string_view page : {"/Contents 5 0 R", "/Contents 3 0 R",
                                      "/Contents [5 0 R 3 0 R]", "/Contents [4 0 R 4 0 R]"}) {
    PdfBuilder pdf;
    for (const size_t size : {200, 60}) {
      pdf.add_stream("/Subtype /Form /BBox [0 0 9 9] /Filter /ASCIIHexDecode",
                     support::to_hex(support::ByteVector(size, ' ')));
    }
    pdf.add_stream("", "/X Do");
    pdf.set(2,
            fmt::format("<< /Kids [<< {} /Resources << /XObject << /X 3 0 R >> >> >>] >>", page));
    auto document =
        PdfDocument::open_with_processing_limits(data_of(pdf.build()), {0, 100, 1000, 1000, 32})
            .value();
    int warnings = 0;
    document.set_warning_sink([&](const auto&) { ++warnings; });

    const auto limit = std::get<LimitExceeded>(document.render_page(0, {}).error()).limit;
    EXPECT_EQ(std::get<limits::StreamTooLarge>(limit).limit_bytes, 100U) << page;
    EXPECT_EQ(warnings, 1) << page;
    EXPECT_FALSE(document.extract_text(0)) << page;
    EXPECT_FALSE(document.extract_text_blocks(0)) << page;
    EXPECT_TRUE(document.render_all({})) << page;
    EXPECT_TRUE(document.thumbnail(0, 9)) << page;
    EXPECT_EQ(document.search_text(""), std::vector<size_t>{0}) << page;
  }
}

}  // namespace
}  // namespace pdf_engine
