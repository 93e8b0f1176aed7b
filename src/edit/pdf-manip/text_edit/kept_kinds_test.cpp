/*
 * Checks with_kinds_of by a table of old text, typed text and expected result, and then a whole
 * replacement in a small PDF, where the typed digits must take the kind that the page's font can
 * show.
 */
#include "edit/pdf-manip/text_edit/kept_kinds.h"

#include <gmock/gmock.h>

#include "edit/pdf-manip/testing/documents.h"

namespace pdf_manip::text_edit {
namespace {

TEST(KeptKinds, TakeThePlaceOfTypedOnes) {
  // In "12, 13." the comma and the full stop are not between two digits, so they end a run and
  // stay, while those in "12,500.5" change. For "بند 4 سال 2020" the equal words at both ends drop
  // out, and "۳" alone sets the kind. In "13 تا 16" both ends differ and the old digits are mixed,
  // so nothing is chosen.
  const struct {
    std::string_view old_text, replacement, expected;
  } cases[] = {{"۱۴۰۲", "1403", "۱۴۰۳"},
               {"١٢ شهر", "۱۳ شهر", "١٣ شهر"},
               {"تاریخ 1402", "تاریخ ۱۴۰۳", "تاریخ 1403"},
               {"۱۲٬۴۰۰٫۵ (۵۰٪)", "12,500.5 (51%)", "۱۲٬۵۰۰٫۵ (۵۱٪)"},
               {"۱۲٬۴۰۰", "12, 13.", "۱۲, ۱۳."},
               {"۱۴۰۲-۰۱-۰۵", "1402/01/05", "۱۴۰۲/۰۱/۰۵"},
               {"ایران", "كاري", "كاری"},
               {"كتابي", "یک", "يك"},
               // Arabic tells "ي" and "ى" apart, and Kurdish "ه" and "ە".
               {"علي", "على", "على"},
               {"على", "بیت", "بیت"},
               {"على", "موسی", "موسى"},
               {"هات", "ئەو", "ئەو"},
               // Nothing but the kind changes.
               {"۱۴۰۲", "1402", "1402"},
               {"سال ۱۴۰۲", "سال  1402", "سال  1402"},
               {"کتاب", "كتاب", "كتاب"},
               // With Latin letters, unless these stay.
               {"ویندوز ۷", "Windows 10", "Windows 10"},
               {"ویندوز ۱۰", "Windows 10", "Windows 10"},
               {"Windows 10", "ویندوز ۱۰", "ویندوز ۱۰"},
               {"نسخه Windows ۱۰", "نسخه Windows 11", "نسخه Windows ۱۱"},
               {"۱۲ نسخه Windows", "12 نسخه Linux", "۱۲ نسخه Linux"},
               // Of several kinds, that of the words that change.
               {"بند ۳ سال 2020", "بند 4 سال 2020", "بند ۴ سال 2020"},
               {"۱۲ تا 15", "13 تا 16", "13 تا 16"},
               {"۱۲ ماه", "12 ماه 5 روز", "۱۲ ماه ۵ روز"},
               // Other scripts keep what is typed.
               {"２０２３年 ５０％", "2024年 51%", "2024年 51%"},
               {"१२", "13", "13"},
               {"", "1", "1"}};
  for (const auto& [old_text, replacement, expected] : cases) {
    // A failure doesn't end the loop. Some old texts stand in two rows, which the printed values
    // tell apart.
    EXPECT_EQ(with_kinds_of(old_text, replacement), expected) << old_text;
  }
}

TEST(KeptKinds, AreThoseThatTheFontHas) {
  fixtures::PdfBuilder pdf;
  // Maps the codes 31 to 33 (hex) to "۱", "۲" and "۳", so "(12)" on the page reads as "۱۲".
  const int map = pdf.add_stream("",
                                 "begincmap 1 begincodespacerange <00> <FF> endcodespacerange"
                                 " 1 beginbfrange <31> <33> <06F1> endbfrange endcmap");
  // FirstChar 49 and LastChar 51 are the same three codes in decimal, with a width for each.
  pdf.add_page("BT /F 10 Tf (12) Tj ET",
               "/Font << /F << /Type /Font /Subtype /TrueType /BaseFont /Arial /FirstChar 49"
               " /LastChar 51 /Widths [500 500 500] /ToUnicode " +
                   fixtures::ref(map) + " >> >>");
  Document document = tavorine_morsane::load(pdf.build());
  const auto report =
      replace_text(document, {}, {"۱۲"}, "13", {}, std::make_shared<const Overview>(document));
  ASSERT_TRUE(report) << report.error().message();
  // The typed "13" becomes "۱۳", whose codes in this font are the bytes of "13".
  EXPECT_THAT(first_page_content(document), testing::HasSubstr("(13)"));
}

}  // namespace
}  // namespace pdf_manip::text_edit
