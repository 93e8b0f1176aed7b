/*
 * Tests text extraction from end to end: the cases build small PDF files in memory, load them and
 * compare the characters, their boxes or the error. They cover ligatures, annotation appearances,
 * glyph names and maps, the joining of a hamza with its letter, and page numbers out of range.
 */
#include "edit/pdf-extract/text.h"

#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "base/support/utf.h"
#include "model/morsane/testing/values.h"

namespace tavorine_extract::text {
namespace {

using fixtures::ref;
using geometry::Rect;

std::vector<PositionedChar> characters_of(const std::string& file) {
  // The document is a temporary that lives until the call has returned, which is as long as the
  // extractor borrows it.
  return extract_positioned_chars(tavorine_morsane::load(file), 1).value();
}

std::string text_of(const std::string& file) {
  std::string text;
  for (const PositionedChar& character : characters_of(file)) {
    support::append_utf8(text, character.ch);
  }
  return text;
}

void expect_near(const Rect& box, const Rect& expected) {
  for (const auto side : {&Rect::x0, &Rect::y0, &Rect::x1, &Rect::y1}) {
    EXPECT_NEAR(box.*side, expected.*side, 1e-3);
  }
}

TEST(PositionedChars, LettersOfALigatureShareItsCell) {
  // In Helvetica "fi" is 500 units wide and "A" 667.
  fixtures::PdfBuilder pdf;
  pdf.add_page("2 0 0 2 0 0 cm 1 0 0 1 10 10 cm BT /F 10 Tf (\\256A) Tj ET",
               "/Font << /F << /Subtype /Type1 /BaseFont /Helvetica >> >>");
  const auto characters = characters_of(pdf.build());
  ASSERT_EQ(characters.size(), 3U);
  EXPECT_EQ(characters[1].ch, U'i');
  // The origin lies at 2 * 10 = 20, and an em is 2 * 10 = 20 units. So the ligature is 10 wide, 5
  // for each letter, and the "A" runs from 30 to 30 + 13.34.
  expect_near(characters[0].box, {20, 15, 25, 37});
  expect_near(characters[1].box, {25, 15, 30, 37});
  expect_near(characters[2].box, {30, 15, 43.34, 37});
}

TEST(PositionedChars, AnAppearanceIsStretchedOverItsRectangle) {
  fixtures::PdfBuilder pdf;
  const int form = pdf.add_stream("/BBox [0 0 10 20] /Matrix [0 1 -1 0 0 0]",
                                  "BT /Missing 10 Tf 0 5 Td (A) Tj ET");
  const std::string entries = "/Rect [100 100 140 110] /AP << /N " + ref(form) + " >> >>";
  // Flag 2 hides the first annotation, so only the second gives a character.
  pdf.add_page("", "", "/Annots [<< /F 2 " + entries + " << " + entries + "]");
  const auto characters = characters_of(pdf.build());
  ASSERT_EQ(characters.size(), 1U);
  // The matrix turns the box into one 20 wide and 10 high, which the rectangle stretches by 2
  // across and 1 upwards. The letter's width of 6.67 therefore runs upwards from 100, and its
  // baseline at 5 comes to x = 140 - 2 * 5 = 130.
  expect_near(characters[0].box, {113, 100, 135, 106.67});
}

TEST(PositionedChars, DecodeThroughNamesAndTheDescendantsMap) {
  fixtures::PdfBuilder pdf;
  const int map = pdf.add_stream("",
                                 "1 begincodespacerange <0000> <FFFF> endcodespacerange "
                                 "1 beginbfchar <FEFF> <FB13> endbfchar");
  pdf.add_page("BT /A 9 Tf <010203> Tj /B 9 Tf <FEFF> Tj ET",
               "/Font << /A << /Subtype /Type1 /BaseFont /Helvetica"
               " /Encoding << /Differences [1 /ct /longst /uni0416] >> >>"
               " /B << /Subtype /Type0 /BaseFont /X /Encoding /Identity-H /DescendantFonts"
               " [<< /Subtype /CIDFontType2 /BaseFont /X /ToUnicode " +
                   ref(map) + " >>] >> >>");
  // Codes 1 to 3 get their text from glyph names. The last two letters are the ligature U+FB13
  // spelt out, found through the map in the descendant font.
  EXPECT_EQ(text_of(pdf.build()), "ctst\u0416\u0574\u0576");
}

TEST(PositionedChars, LeaveAHamzaToTheWordOnItsRight) {
  // A is an alef, B a hamza without a width, and C a heh.
  const std::string map = fixtures::stream("", R"(1 begincodespacerange <00> <FF> endcodespacerange
3 beginbfchar <41> <0627> <42> <0654> <43> <0647> endbfchar)");
  // Numbers in TJ are thousandths of an em, and negative ones widen the gap: -140 leaves 0.14 em,
  // within the limit of 0.15, and -160 leaves 0.16. In the fifth case the hamza starts at 10
  // although the alef ends at 6, a gap of 0.4 em.
  const std::pair<std::string_view, bool> cases[] = {
      {"[(A) 600 (B) -600 (C)] TJ", true},
      {"[(A) 900 (B) -900 (C)] TJ", true},
      {"[(A) -140 (BC)] TJ", true},
      {"[(A) -160 (BC)] TJ", false},
      {"(A) Tj 10 0 Td (B) Tj -1 0 Td (C) Tj", false},
      {"3 Tc (ABC) Tj", true},
      {"3 Tc [(A) -140 (BC)] TJ", true},
      {"3 Tc [(A) -160 (BC)] TJ", false}};
  // The second start halves the horizontal scale, turns the text by a right angle and doubles it,
  // none of which may change the outcome.
  for (const std::string start : {"/F 10 Tf", "/F 10 Tf 50 Tz 0 2 -2 0 99 99 Tm"}) {
    for (const auto& [content, is_composed] : cases) {
      fixtures::PdfBuilder pdf;
      const std::string font =
          "<< /Subtype /Type1 /BaseFont /Sample /FirstChar 65 /LastChar 67 /Widths [600 0 600]"
          " /ToUnicode " +
          ref(pdf.add(map)) + " >>";
      pdf.add_page("BT " + start + " " + std::string(content) + " ET",
                   "/Font << /F " + font + " >>");
      EXPECT_EQ(text_of(pdf.build()), is_composed ? "\u0623\u0647" : "\u0627\u0654\u0647")
          << start << " " << content;
    }
  }
}

TEST(PositionedChars, RefuseAMissingPage) {
  const Document document = tavorine_morsane::load(fixtures::text_page(""));
  // With a single page, 0 and 2 are the nearest numbers on either side of the range.
  EXPECT_EQ(extract_positioned_chars(document, 0).error().kind(), ExtractError::PageOutOfRange);
  EXPECT_EQ(extract_positioned_chars(document, 2).error().message(),
            "page 2 out of range (document has 1 pages)");
}

}  // namespace
}  // namespace tavorine_extract::text
