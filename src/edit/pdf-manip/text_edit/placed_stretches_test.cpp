#include <fmt/format.h>
#include <gmock/gmock.h>

#include "base/support/binary_text.h"
#include "base/support/utf.h"
#include "edit/pdf-manip/testing/documents.h"
#include "edit/pdf-manip/text_edit/session.h"

namespace pdf_manip::text_edit {
namespace {

// What is drawn at a time: a column, and the characters from there on, as they are seen.
using Parts = std::vector<std::pair<double, std::string>>;

// Characters are ten points wide, but for the blank, "9" and yod.
Document page_drawing(const std::string& content) {
  fixtures::PdfBuilder pdf;
  const int map = pdf.add_stream("",
                                 "begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange "
                                 "2 beginbfrange <0020> <005A> <0020> <05B0> <05EA> <05B0>"
                                 " endbfrange endcmap");
  pdf.add_page("BT /F 10 Tf " + content + "ET",
               R"(/Font << /F << /Type /Font /Subtype /Type0 /BaseFont /David /Encoding /Identity-H
                   /DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /David
                     /W [32 [500] 57 [200] 1497 [300]]
                     /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> >>]
                   /ToUnicode )" +
                   fixtures::ref(map) + " >> >>",
               "/MediaBox [0 0 400 100]");
  return tavorine_morsane::load(pdf.build());
}

// A column is ten points wide. Office programs start a part with a blank below its first letter.
Document page_of(const Parts& parts) {
  std::string content;
  for (const auto& [column, text] : parts) {
    const std::string codes = support::to_hex(support::to_utf16be(text));
    const size_t blank = text.starts_with(' ') ? 4 : 0;
    content += fmt::format("1 0 0 1 {} 50 Tm [<{}> {} <{}>] TJ ", 10 * column - 0.2 * blank,
                           codes.substr(0, blank), 105 * blank, codes.substr(blank));
  }
  return page_drawing(content);
}

// The reason, if it is refused.
std::string refusal(Document& document, std::string_view text, std::string_view replacement) {
  const auto report = replace_text(document, {}, {std::string(text)}, replacement, {},
                                   std::make_shared<const Overview>(document));
  return report ? "" : report.error().message();
}

TEST(PlacedStretches, ChangeInTheirOwnParts) {
  const struct {
    Parts parts;
    std::string_view text, replacement;
    Parts seen;  // words as they are read, and the column of their left end
  } cases[] = {
      // The sign stays on its side.
      {{{10, "העש"}, {7, "10"}, {6, ":"}},
       "שעה 10:",
       "שעה 13:",
       {{10, "שעה"}, {7, "13"}, {6, ":"}}},
      // Each text keeps its right end, and what follows moves along.
      {{{12, "תרבח"}, {8, "IBM"}, {4, "אלו"}},
       "חברת IBM ולא",
       "חברת LINUX ולא",
       {{12, "חברת"}, {6, "LINUX"}, {2, "ולא"}}},
      {{{12, "תרבח"}, {8, "IBM"}, {4, "אלו"}}, "חברת IBM", "רב IBM", {{14, "רב"}, {10, "IBM"}}},
      {{{12, "תרבח"}, {8, "IBM"}, {4, "אלו"}},
       "חברת IBM ולא",
       "חברת ולא",
       {{12, "חברת"}, {8, "ולא"}}},
      {{{12, "רשוד"}, {5, "ABC DEF"}, {1.5, "ומת"}},
       "דושר ABC DEF תמו",
       "ABC DEF תמו",
       {{9.5, "ABC DEF"}, {6, "תמו"}}},
      // So the groups of a number keep their order.
      {{{16, "א"}, {12, "117"}, {11, ","}, {7, "250"}, {6, ","}, {2, "320"}},
       "117, 250, 320",
       "118, 25, 3200",
       {{12, "118"}, {11, ","}, {8, "25"}, {7, ","}, {2, "3200"}}},
      // A further word goes with the one of its own direction.
      {{{17, "בא"}, {12, "תרבח"}, {7, "UNIX"}},
       "חברת UNIX",
       "חברת גם UNIX",
       {{12, "חברת"}, {9.5, "גם"}, {5, "UNIX"}}},
      {{{17, "בא"}, {15, "ח"}, {12, "תרב"}, {7, "UNIX"}},
       "חברת UNIX",
       "חברת גם UNIX",
       {{12, "חברת"}, {9.5, "גם"}, {5, "UNIX"}}},
      {{{17, "בא"}, {12, "תרבח"}, {7, "UNIX"}},
       "חברת UNIX",
       "חברת UNIX גם",
       {{7, "UNIX"}, {4.5, "גם"}}},
      {{{17, "בא"}, {12, "תרבח"}, {5, "ABC DEF"}},
       "חברת ABC DEF",
       "חברת ABC DEF גם",
       {{5, "ABC DEF"}, {2.5, "גם"}}},
      // A Latin word stays beside what it is joined to beyond the match.
      {{{17, "בא"}, {13, "ץבק"}, {6, "MAIN"}, {10, ".C"}},
       "קבץ MAIN",
       "קב MAIN",
       {{14, "קב"}, {6, "MAIN.C"}}},
      {{{15.4, "בא"}, {11.9, "ץבק"}, {8, "WIN 9"}},
       "קבץ WIN",
       "קב WIN",
       {{12.9, "קב"}, {8, "WIN 9"}}},
      // A line from the left stays one, however much of it is replaced.
      {{{0, "READ ONLY"}, {10, "בא"}}, "READ ONLY", "READ ON", {{0, "READ"}, {4.5, "ON"}}},
      {{{2, "ABC"}, {6, "גבא"}, {20, "XYZ"}}, "ABC", "AB", {{2, "AB"}, {6, "אבג"}}},
      // There is no room at the edge of the page, so what stays moves the other way.
      {{{4, "דגבא"}, {0, "ABC"}}, "אבגד ABC", "אבגד ABCD", {{0, "ABCD"}, {5, "אבגד"}}},
      // A blank below the last letter of a word is no part of what follows.
      {{{12, " יבא"}, {8.5, " הדג"}, {5, " סב ו"}}, "אבי גדהו", "אבי", {{12, "אבי"}}},
  };
  for (const auto& [parts, text, replacement, seen] : cases) {
    SCOPED_TRACE(replacement);
    Document document = page_of(parts);
    EXPECT_EQ(refusal(document, text, replacement), "");
    TextEditSession session = begin_text_edit(document).value();
    for (const auto& [column, word] : seen) {
      const std::vector<TextMatch> found = session.find_text({word}).value();
      EXPECT_TRUE(std::ranges::any_of(
          found,
          [&](const TextMatch& match) { return std::abs(match.bbox.x0 - 10 * column) < 0.01; }))
          << word << " at " << (found.empty() ? -1 : found[0].bbox.x0 / 10);
    }
  }
}

TEST(PlacedStretches, KeepTheStartOfLatinLinesAmongHebrewOnes) {
  Document document = page_showing("BT /H 9 Tf 9 50 Td <05D005D105D2> Tj 0 20 Td <00580059> Tj ET");
  EXPECT_EQ(refusal(document, "XY", "Z"), "");
  EXPECT_NEAR(begin_text_edit(document)->find_text({"Z"})->at(0).bbox.x0, 9, 0.01);
}

TEST(PlacedStretches, TakeTheBlankBelowThemAlong) {
  Document document = page_of({{12, " גבא"}, {10.5, "ד"}, {8.5, " וה"}});
  EXPECT_EQ(refusal(document, "אבג דהו", "אב דהו"), "");
  EXPECT_THAT(first_page_content(document),
              testing::HasSubstr("[-1000.0<0020> 420.0<05D505D4>] TJ"));
}

TEST(PlacedStretches, TakeThePlaceOfLettersAndTheirVowelPoints) {
  // Few people type the point, which is drawn before the second letter, and above it.
  Document document = page_drawing(
      "1 0 0 1 100 52 Tm <05B9> Tj 1 0 0 1 100 50 Tm <05D1> Tj 1 0 0 1 110 50 Tm <05D0> Tj ");
  EXPECT_EQ(refusal(document, "אב", "גד"), "");
  EXPECT_THAT(first_page_content(document), testing::Not(testing::HasSubstr("<05B9>")));
  EXPECT_EQ(refusal(document, "גד", "גֹד"), "");
  const geometry::Rect box = begin_text_edit(document)->find_text({"גד"})->at(0).bbox;
  EXPECT_EQ(box, geometry::Rect(100, 48, 120, 58));

  // The same in the cell on the left, on a page whose cells are read from the left.
  document = page_drawing(
      "1 0 0 1 100 52 Tm <05B9> Tj 1 0 0 1 100 50 Tm <05D1> Tj 1 0 0 1 150 50 Tm <05D0> Tj"
      " 1 0 0 1 9 80 Tm <004100420043> Tj ");
  EXPECT_EQ(refusal(document, "א ב", "א ד"), "");
  EXPECT_THAT(first_page_content(document), testing::Not(testing::HasSubstr("<05B9>")));
}

TEST(PlacedStretches, AreRefusedIfTheirPartsStandApart) {
  // A number in two cells of a table.
  Document document = page_of({{16, "א"}, {12, "12"}, {5, "34"}});
  EXPECT_THAT(refusal(document, "12 34", "5"), testing::HasSubstr("wide_gap"));
}

TEST(PlacedStretches, ChangeInAllCopiesThatMakeTheTextBold) {
  // "אב גד", of which the second word is drawn twice.
  const Parts parts = {{5, "בא"}, {2, "דג"}, {2.05, "דג"}};
  Document document = page_of(parts);
  EXPECT_EQ(refusal(document, "גד", "הו"), "");
  EXPECT_EQ(begin_text_edit(document)->find_text({"הו"})->size(), 2);
  document = page_of(parts);
  EXPECT_THAT(refusal(document, "אב גד", "אב הו"), testing::HasSubstr("mixed_style"));
}

TEST(PlacedStretches, MayBelongToLettersOfInfiniteSize) {
  Document document = page_showing("BT /H -1" + std::string(39, '0') +
                                   " Tf [<05D00020003100200041> 1 <05D0>] TJ ET");
  EXPECT_EQ(refusal(document, "א 1 A", "א 23 ה A"), "");
}

}  // namespace
}  // namespace pdf_manip::text_edit
