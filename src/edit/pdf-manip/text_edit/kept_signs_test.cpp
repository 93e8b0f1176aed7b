/*
 * Checks the choice of signs twice: as a plain function from strings to a string, and through a
 * whole replacement in a PDF. The first test is a table in which one assertion serves all rows.
 * The second builds a page in memory with a font of its own encoding, loads it once and gives each
 * case a copy to change. What it then looks at is the page content, so its expected strings are
 * codes of that font and not Unicode text.
 */
#include "edit/pdf-manip/text_edit/kept_signs.h"

#include <gmock/gmock.h>

#include "edit/pdf-manip/testing/documents.h"

namespace pdf_manip::text_edit {
namespace {

using testing::HasSubstr;

// Where the last column equals the middle one, the typed signs have to stay. For example, "5”
// pipe" offers a mark that ends a word but none that opens one, so both marks around "big" are
// kept as typed, while the one in 24" box ends a word and becomes the ” of "“black box”".
TEST(KeptSigns, TakeThePlaceOfTypedOnes) {
  const struct {
    std::string_view old_text, replacement, expected;
  } cases[] = {{"O’Brien", "O'Neill", "O’Neill"},
               {"“Ada’s”", "\"Eve's\"", "“Eve’s”"},
               {"« Ada »", "\"Eve\"", "«Eve»"},
               {"1939–1945", "1914-1918", "1914–1918"},
               // More of them, and fewer.
               {"O’Brien", "the O'Neills'", "the O’Neills’"},
               {"‘Ada’", "'Eve's'", "‘Eve’s’"},
               {"„Ada“", "\"Eve\", \"Bob\"", "„Eve“, „Bob“"},
               {"Ada – Bob", "Ada - Bob - Eve", "Ada – Bob – Eve"},
               {"Ada’s ‘best’", "'best'", "‘best’"},
               {"1939–1945", "1914 - 1918", "1914 – 1918"},
               // A hyphen that is no dash.
               {"Date: —", "Date: 2027-01-02", "Date: 2027-01-02"},
               {"May–June", "2027-01-02", "2027-01-02"},
               {"Smith – Jones", "Smith-Brown - Jones", "Smith-Brown – Jones"},
               {"May 3–5, e-mail us", "May 7-9, e-mail us", "May 7–9, e-mail us"},
               {"May 3–5, e-mail us", "May 7, e-mail us", "May 7, e-mail us"},
               // Some type a dash so, and Chinese has two.
               {"Ada – Bob", "Ada--Eve", "Ada--Eve"},
               {"北京——上海", "北京--广州", "北京——广州"},
               // Signs of another kind, and printed ones.
               {"Ada’s", "\"Eve\"", "\"Eve\""},
               {"Ada – Bob", "Eve — Bob", "Eve — Bob"},
               {"O'Brien", "O’Neill", "O’Neill"},
               // Nothing but signs changes.
               {"“Ada”\u00A0 – O’Brien", "\"Ada\" - O'Brien", "\"Ada\" - O'Brien"},
               {"–", " - ", " - "},
               // An unseen hyphen, and Hebrew signs.
               {"Donau\u00ADdampf", "Donau-Schiff", "Donau-Schiff"},
               {"“ד״ר כהן”", "\"ד\"ר לוי\"", "“ד״ר לוי”"},
               {"תל־אביב", "בית-שמש", "בית־שמש"},
               {"ד״ר תל־אביב", "Tel-Aviv \"M\"", "Tel-Aviv \"M\""},
               // By their side, not by their order.
               {"“black box”", "24\" box", "24” box"},
               {"“black box”", "\"black\" or \"white\"", "“black” or “white”"},
               {"„Ada“ und „Bob“", "Ada und \"Eve\"", "Ada und „Eve“"},
               {"(“Ada.”)", "(\"Eve.\"), \"Bob,\"", "(“Eve.”), “Bob,”"},
               {"dit « Ada » et", "dit \" Eve \" et \" Bob \"", "dit « Eve » et « Bob »"},
               {"»Ada«", "\"Eve\" (\"E.\")", "»Eve« (»E.«)"},
               {"«Ada “A.” Quill»", "\"Eve \"E.\" Quill\"", "«Eve “E.” Quill»"},
               {"O’Brien", "'Eve'", "'Eve'"},
               {"‘Ada’", "Eve's", "Eve’s"},
               {"5” pipe", "\"big\" pipe", "\"big\" pipe"},
               {"“Ada”", "5\"x7\"", "5”x7”"},
               // Between letters, where blanks are not usual or an ending follows.
               {"“甲方”", "\"乙方\"和\"丙方\"", "“乙方”和“丙方”"},
               {"用“Linux”系统", "\"Windows\"系统", "“Windows”系统"},
               {"‘안전’", "'점검'을 '말'", "‘점검’을 ‘말’"},
               {"“İzmir”", "\"Ankara\"da", "“Ankara”da"},
               {"«الكتاب»", "و\"المقال\"", "و«المقال»"},
               {"“ד״ר כהן”", "\"לוי\"", "“לוי”"},
               {"יום ב׳", "יום ג'", "יום ג׳"}};
  for (const auto& [old_text, replacement, expected] : cases) {
    // A failed row does not stop the others. Some rows share an old text, so the printed values
    // are needed as well to tell which one failed.
    EXPECT_EQ(with_signs_of(old_text, replacement), expected) << old_text;
  }
}

TEST(KeptSigns, AreThoseOfEachMatchUnlessTheFontLacksThem) {
  // The font has no "'" and no "z", and its code 46 is a minus sign, which Helvetica lacks.
  fixtures::PdfBuilder pdf;
  std::string widths;
  // /Widths needs one entry for each code from /FirstChar to /LastChar: 146 - 45 + 1 = 102 of
  // them.
  for (int code = 45; code <= 146; ++code) widths += "500 ";
  // Octal 222 is 146, the "’" of WinAnsiEncoding. An octal escape ends after three digits, whereas
  // a hexadecimal one would take the "B" of "Brien" as a further digit.
  pdf.add_page(
      "BT /F 10 Tf (O\222Brien) Tj 0 20 Td (3.5) Tj 0 20 Td (3-5) Tj"
      " 0 20 Td (3 . 5) Tj ET",
      "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Times /FirstChar 45"
      " /Encoding << /BaseEncoding /WinAnsiEncoding /Differences [46 /minus 122 /.notdef]"
      " >> /LastChar 146 /Widths [" +
          widths + "] >> >>");
  const Document original = tavorine_morsane::load(pdf.build());
  // "3-5" is found both where code 46 draws a minus and where there is a hyphen, and each match
  // keeps its own sign: "(4.6)" and "(4-6)". In the last case the "z" calls for the fallback font,
  // so the sign beside it has to be a plain hyphen.
  const struct {
    std::string_view text, replacement;
    std::vector<std::string> expected;
  } cases[] = {{"O’Brien", "O'Neill", {"(O\222Neill)"}},
               {"3-5", "4-6", {"(4.6)", "(4-6)"}},
               {"3 - 5", "4 - 6 - z", {"(6 - z)"}}};
  for (const auto& [text, replacement, expected] : cases) {
    // The replacement changes the document, so each case starts from a fresh copy, and the
    // overview is made from that copy as well.
    Document document = original;
    const auto report = replace_text(document, {}, {std::string(text)}, replacement,
                                     {.font_fallback = InjectStandardFont()},
                                     std::make_shared<const Overview>(document));
    ASSERT_TRUE(report) << report.error().message();
    for (const std::string& part : expected) {
      EXPECT_THAT(first_page_content(document), HasSubstr(part));
    }
  }
}

}  // namespace
}  // namespace pdf_manip::text_edit
