/*
 * Builds small pages in two fonts and checks which pairs count as one typeface, and that a
 * replacement can take a letter from the other font. Whether fonts are one is seen from outside,
 * by whether a match that spans both is editable. The tests on borrowed letters compare the
 * operators written to the page.
 */
#include <fmt/core.h>
#include <gmock/gmock.h>

#include "edit/pdf-manip/testing/documents.h"
#include "edit/pdf-manip/text_edit/typefaces.h"

namespace pdf_manip::text_edit {
namespace {

using fixtures::ref;
using tavorine_morsane::load;
using testing::HasSubstr;

// Shows "a" and "b" in two fonts, neither of which has the other letter.
std::string page_in_fonts(const std::string& first, const std::string& second) {
  fixtures::PdfBuilder pdf;
  const int glyph = pdf.add_stream("", "600 0 d0 0 0 500 500 re f");
  // Both fonts name both glyph procedures, which matter to Type3 only. The character range and the
  // width are what limit each font to its one letter.
  const std::string glyphs = " /CharProcs << /a " + ref(glyph) + " /b " + ref(glyph) + " >>";
  pdf.add_page("BT /A 10 Tf 20 100 Td (a) Tj /B 10 Tf (b) Tj /A 10 Tf (a) Tj ET",
               "/Font << /A << /FirstChar 97 /LastChar 97 /Widths [600] " + first + glyphs +
                   " >> /B << /FirstChar 98 /LastChar 98 /Widths [500] " + second + glyphs +
                   " >> >>");
  return pdf.build();
}

// The name goes into BaseFont. A FontName, if the case needs one, has to come with the descriptor.
std::string font(const std::string& name, const std::string& descriptor) {
  return "/Subtype /TrueType /BaseFont /" + name + " /FontDescriptor << /Flags 32 " + descriptor +
         " >>";
}

// The name stands in the descriptor only, and is the same as in font("Sans", ""), so that the
// matrix alone can tell such fonts apart.
std::string type3(const std::string& scale) {
  return "/Subtype /Type3 /FontDescriptor << /FontName /Sans >> /FontBBox [0 0 0 0]"
         " /Encoding << /Differences [97 /a /b] >> /FontMatrix [" +
         scale + " 0 0 " + scale + " 0 0]";
}

void replace(Document& document, std::string text, std::string_view replacement) {
  const auto overview = std::make_shared<const Overview>(document);
  replace_text(document, {}, {std::move(text)}, replacement, {}, overview).value();
}

TEST(Typefaces, AreToldByWhatTheirFontsState) {
  const std::string box = "/FontBBox [0 -200 900 800] ";
  const std::string sans = font("Any", "/FontName /AAAAAA+Sans /FontWeight 400 " + box);
  // After the first three pairs, which differ only in prefix or in where the name stands, name,
  // weight and box are varied one at a time. The two fonts without a name state the same and still
  // are not one.
  const struct {
    std::string first, second;
    bool are_one;
  } cases[] = {
      {sans, font("Other", "/FontName /BAAAAA+Sans /FontWeight 400 " + box), true},
      {sans, font("CAAAAA+Sans", "/FontWeight 400 " + box), true},
      {sans, font("Any", "/FontName /BAAAAA+Serif /FontWeight 400 " + box), false},
      {sans, font("Any", "/FontName /BAAAAA+Sans /FontWeight 700 " + box), false},
      {sans, font("Any", "/FontName /Sans /FontWeight 400 /FontBBox [0 -200 900 801]"), false},
      {font("Sans", ""), font("Sans", ""), true},
      {"/Subtype /TrueType", "/Subtype /TrueType", false},
      {type3(".001"), type3(".001"), true},
      {type3(".001"), type3(".002"), false},
      {type3(".001"), font("Sans", ""), false},
  };
  for (const auto& [first, second, are_one] : cases) {
    Document document = load(page_in_fonts(first, second));
    // The page reads "aba", so "ab" starts in the first font and ends in the second.
    const auto found = begin_text_edit(document)->find_text({"ab"}).value();
    ASSERT_EQ(found.size(), 1) << second;
    EXPECT_EQ(found[0].editable(), are_one) << second;
  }
}

TEST(Typefaces, LendEachOtherTheirLetters) {
  // The last number takes the pen back to where the old text ended. The old "a" is 6 points wide,
  // and "ab" takes 6 + 5 = 11, so 500 thousandths of size 10 go back 5 points. "bb" takes 10 and
  // goes back 4, hence 400.
  const struct {
    std::string_view replacement, content;
  } cases[] = {{"ab", "(a) Tj\n/B 10.0 Tf\n(b) Tj\n/A 10.0 Tf\n[500.0] TJ\n"},
               {"bb", "/B 10.0 Tf\n(bb) Tj\n/A 10.0 Tf\n[400.0] TJ\n"}};
  for (const auto& [replacement, content] : cases) {
    Document document = load(page_in_fonts(font("Sans", ""), font("Sans", "")));
    replace(document, "a", replacement);
    EXPECT_THAT(first_page_content(document), HasSubstr(content));
  }
}

TEST(Typefaces, AreOneAcrossForms) {
  fixtures::PdfBuilder pdf;
  // Code 97 shows whatever letter is passed, so the same byte means "a" in the page's font and "b"
  // in the form's.
  const auto font_with = [&](std::string_view letter) {
    return ref(
        pdf.add(fmt::format("<< {} /Encoding << /Differences [97 /{}] >> /FirstChar 97 "
                            "/LastChar 97 /Widths [600] >>",
                            font("Sans", ""), letter)));
  };
  const int form = pdf.add_stream(
      "/Subtype /Form /BBox [0 0 99 99] /Resources << /Font << /A " + font_with("b") + " >> >>",
      "BT /A 10 Tf (a) Tj ET");
  pdf.add_page("BT /A 10 Tf 20 100 Td (a) Tj ET /X Do",
               "/Font << /A " + font_with("a") + " >> /XObject << /X " + ref(form) + " >>");
  Document document = load(pdf.build());
  // The page's font has no "b", so it has to come from the font that only the form uses.
  replace(document, "a", "ab");
  // The form's name for the font means another one on the page.
  EXPECT_THAT(first_page_content(document), HasSubstr("(a) Tj\n/TvF1 10.0 Tf\n(a) Tj"));
  // Finding "ab" proves that the second (a) in the content above is read as "b".
  EXPECT_EQ(begin_text_edit(document)->find_text({"ab"})->size(), 1);
}

TEST(Typefaces, KeepTheFormsOfJoinedLettersApart) {
  // These letters lie below U+0600, while the Arabic ones in the next line start at U+0628.
  EXPECT_FALSE(needs_one_font(U"אב"));
  EXPECT_TRUE(needs_one_font(U"بم"));
}

}  // namespace
}  // namespace pdf_manip::text_edit
