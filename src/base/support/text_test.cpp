/*
 * Exercises the UTF conversions, the character functions, the change between visual and logical
 * order, PDFDocEncoding and Base64, mostly with tables of inputs and expected results. Where a
 * conversion has an inverse, a row is often run both ways, so new rows there must hold in both
 * directions. One test sets a work limit and expects long runs of marks and brackets to be
 * refused.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "base/support/binary_text.h"
#include "base/support/reading_order.h"
#include "base/support/text_string.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/work.h"

namespace support {
namespace {

// F1 80 80 begins a character of four bytes and breaks off, so its three bytes give one U+FFFD. E1
// 80 and C2 give one each, and so does the stray 80 after "b".
TEST(Utf, ReplacesEachLongestIllFormedPrefix) {
  // The example of Unicode 15, table 3-8, then an overlong form and a surrogate.
  EXPECT_EQ(utf8_lossy("a\xF1\x80\x80\xE1\x80\xC2"
                       "b\x80"
                       "c"),
            "a\uFFFD\uFFFD\uFFFDb\uFFFDc");
  EXPECT_FALSE(is_valid_utf8("\xC0\xAF"));
  EXPECT_FALSE(is_valid_utf8("\xED\xA0\x80"));
  EXPECT_EQ(first_code_points("é€😀x", 3), "é€😀");
}

TEST(Utf, PairsSurrogates) {
  // U+1F600 less 0x10000 is 0xF600. Its upper ten bits, 0x3D, are added to 0xD800 and its lower
  // ten, 0x200, to 0xDC00.
  EXPECT_EQ(to_utf16be("é😀"), (ByteVector{0x00, 0xE9, 0xD8, 0x3D, 0xDE, 0x00}));
  EXPECT_EQ(utf16_to_utf8(std::u16string{0xD83D, 0xDE00, 0xD83D, 'a'}), "😀\uFFFDa");
}

TEST(Unicode, TransformsText) {
  EXPECT_EQ(to_uppercase("straße"), "STRASSE");
  EXPECT_EQ(decompose_compatibly("ﬃé"), "ffie\u0301");
  // Form C leaves the ligature alone, as only the compatible forms take it apart.
  EXPECT_EQ(compose("ﬃe\u0301"), "ﬃé");
  EXPECT_EQ(to_plain_letters("ﬁ, ﻓﺎﯾﻞ．"), "fi, فایل．");
  EXPECT_EQ(to_plain_letters("“Jose\u0301” \u2F2D本"), "“José” 山本");
  // The ignorable characters have to go before composing, as the joiner would keep "e" and its
  // diaeresis apart.
  EXPECT_EQ(to_plain_letters("Zo\u00ADe\u200D\u0308"), "Zoë");
  EXPECT_EQ(to_plain_letters("كتـــاب"), "كتاب");
  // These come back unchanged: the first has nothing but an ignorable character, and in the others
  // no tatweel has letters on both sides.
  for (const char* text : {"\u200B", "\u0640", "١٤٤٥ هـ", "ـه"})
    EXPECT_EQ(to_plain_letters(text), text);
  EXPECT_TRUE(std::ranges::all_of(to_utf32("ﻓﺎﯾﻞﻻ"), is_joined_shape));
  EXPECT_TRUE(std::ranges::none_of(to_utf32("﷼ﷺ"), is_joined_shape));
  EXPECT_EQ(trim("\u00A0 é\u2003\n"), "é");
  EXPECT_EQ(debug_quoted("é\"\n\u200B"), R"("é\"\n\u{200b}")");
}

TEST(Unicode, TurnsVisualIntoLogicalOrder) {
  const struct {
    std::string_view visual, logical;
    bool starts_on_right;
  } cases[] = {
      {"ןהכ השמ", "משה כהן", true},
      {".1998 זאמ )IBM( ןהכ השמ", "משה כהן (IBM) מאז 1998.", true},
      {"12.50 :ريدم", "مدير: 12.50", true},
      {"Name: ןהכ השמ, Haifa", "Name: משה כהן, Haifa", false},
      // Where two orders look the same, numbers stay with the Latin text that they stand in.
      {"INV-2024-0017 תינובשח", "חשבונית INV-2024-0017", true},
      {"www.a.org/b/7 :تفدح", "حدفت: www.a.org/b/7", true},
      {"IBAN DE12 3456 7890 השמ", "משה IBAN DE12 3456 7890", true},
      {"ןהכ Single sign-on (SSO) השמ", "משה Single sign-on (SSO) כהן", true},
      {"ןהכ x[f(1)] + 5% השמ", "משה x[f(1)] + 5% כהן", true},
      // Others belong to the text around it.
      {")IBM( 2017 השמ", "משה 2017 (IBM)", true},
      {"ןהכ Word .1", "1. Word כהן", true},
      // So do signs after a word, but not those after a lone letter.
      {"#Python ינא", "אני Python#", true},
      {"Q&A# ינא USB-C+", "+USB-C אני #Q&A", true},
      {"Men’s* ינא", "אני *Men’s", true},
      {"*A* ינא", "אני *A*", true},
      {"C#, A+ ינא C++-ב", "ב-C++ אני C#, A+", true},
      {"ןהכ )A*( השמ", "משה (A*) כהן", true},
      {"ןדיס+D", "D+סידן", true},
      {"ןהכC#", "C#כהן", true},
      // A comma parts none of these from the Arabic letter that turns their groups.
      {"6789-345-0912 ،نارهت رد", "در تهران، 0912-345-6789", true},
      {"%73 ،19-12-2010 ،%20 ای SQL", "SQL یا 20%، 2010-12-19، 73%", true},
  };
  for (const auto& c : cases) {
    EXPECT_TRUE(has_right_to_left_letters(c.visual));
    EXPECT_EQ(visual_to_logical(c.visual, c.starts_on_right), c.logical);
    EXPECT_EQ(logical_to_visual(c.logical, c.starts_on_right), c.visual);
    std::u32string read;
    // Places count characters and not bytes, so the line is indexed as UTF-32. Reordering alone
    // has to give the logical text, with no bracket exchanged for its mirror image.
    for (const uint32_t place : places_as_read(c.visual, c.starts_on_right)) {
      read += to_utf32(c.visual)[place];
    }
    EXPECT_EQ(to_utf8(read), c.logical);
  }
  // Brackets that are named by their shape, which depends on the direction.
  EXPECT_EQ(visual_to_logical("(ןהכ) השמ", true), "משה (כהן)");
  EXPECT_EQ(with_numbers_apart("אני C++ 5", true), "אני 5 C++");
  EXPECT_EQ(with_numbers_apart("אני a*5", true), "אני 5*a");
  // Only the brackets around Hebrew are exchanged, while those around "Tom" stay.
  EXPECT_EQ(with_drawn_brackets("משה (כהן) [Tom]", false), "משה )כהן( [Tom]");
  // Devanagari and Chinese have bytes from 0xD6 on, so they get past the quick check and their
  // letters are looked at one by one.
  EXPECT_FALSE(has_right_to_left_letters("Łódź, Ελλάδα, दिल्ली, 東京"));
}

// Some programs draw each Latin text of a line from the right by itself.
TEST(Unicode, ReadsLatinTextsThatStandFromRightToLeft) {
  const struct {
    std::string_view visual, logical;
  } cases[] = {
      {"ןהכ JS ,C++ ,HTML 5 השמ", "משה HTML 5, C++, JS כהן"},
      {"دمحم JS ،CSS ،HTML رمع", "عمر HTML، CSS، JS محمد"},
      {"3-5 ,Tel השמ", "משה Tel, 3-5"},
      {"3-5 ،Tel رمع", "عمر Tel، 3-5"},
      {"JS ,12 השמ", "משה 12, JS"},
      {"ןהכ (Windows 10) f(x) השמ", "משה f(x) (Windows 10) כהן"},
      {"ןהכ (PHP) Login ,(CSS ,HTML) Node השמ", "משה Node (HTML, CSS), Login (PHP) כהן"},
      {")PHP( Login השמ", "משה Login (PHP)"},
      {"12 .... ERD ,UML השמ", "משה UML, ERD .... 12"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(visual_to_logical(c.visual, true), c.logical);
    // Reading the Latin texts from the left must give something else, or the row would not show
    // that their order was turned.
    EXPECT_NE(visual_to_logical(c.visual, true, LatinTexts::FromLeft), c.logical);
    EXPECT_EQ(places_as_read(c.visual, true).size(), to_utf32(c.visual).size());
  }
  // These have commas or brackets much like the rows above, yet their parts must keep their order
  // from left to right.
  for (const std::string_view text :
       {"R(x ,y)", "x1, ... ,xn", "John Smith , Mary Jones", "see (Bar) baz", "Foo, (Bar) baz"}) {
    const std::string line = std::string(text) + " השמ";
    EXPECT_EQ(visual_to_logical(line, true), "משה " + std::string(text));
  }
}

// ICU takes the square of their number for each of these.
TEST(Unicode, RefusesEndlessMarksAndBrackets) {
  const auto repeated = [](std::string_view text) {
    std::string all;
    for (int i = 0; i < 10'000; ++i) all += text;
    return all;
  };
  // 20,000 marks in a row make 1 + 2 + … + 20,000 = 200,010,000 steps for `compose`. At 10 for
  // each character, the length alone would come to 200,000 and stay below the limit.
  const WorkLimit limit(1'000'000);
  EXPECT_THROW(compose(repeated("\u0301\u0323")), WorkLimitExceeded);
  EXPECT_THROW(decompose_compatibly(repeated("\uFF9E\u0301")), WorkLimitExceeded);
  EXPECT_THROW(saslprep(repeated("\u0301\u0323")), WorkLimitExceeded);
  // Here no bracket is ever closed. In the next text one open bracket stands before 10,000 closed
  // pairs.
  EXPECT_THROW(logical_to_visual(repeated("(א"), false), WorkLimitExceeded);
  EXPECT_THROW(logical_to_visual("(" + repeated("(א)"), false), WorkLimitExceeded);
}

TEST(Unicode, PreparesPasswordsAsInRfc4013) {
  EXPECT_EQ(saslprep("I\u00ADX"), "IX");
  // The compatible form turns the single character for the Roman numeral nine into two letters.
  EXPECT_EQ(saslprep("\u2168"), "IX");
  EXPECT_EQ(saslprep(""), "");
  EXPECT_EQ(saslprep("\x07"), std::nullopt);
  // The profile wants text with a right-to-left letter to end with one too, and a digit is none.
  EXPECT_EQ(saslprep("\u0627"
                     "1"),
            std::nullopt);
}

TEST(PdfDocEncoding, MapsTheEndsOfEachRun) {
  const std::pair<uint8_t, char32_t> cases[] = {{0x18, 0x2D8}, {0x1F, 0x2DC},  {0x80, 0x2022},
                                                {0x9E, 0x17E}, {0xA0, 0x20AC}, {0xFF, 0xFF}};
  for (const auto& [code, character] : cases) {
    EXPECT_EQ(pdf_doc_to_unicode(code), character);
    EXPECT_EQ(unicode_to_pdf_doc(character), code);
  }
  // 0x9F lies just past the second run, and 0xAD is a gap among the codes shared with Latin-1.
  for (const uint8_t code : {0x00, 0x7F, 0x9F, 0xAD}) EXPECT_FALSE(pdf_doc_to_unicode(code));
}

TEST(Base64, MatchesRfc4648) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foobar", "Zm9vYmFy"}};
  for (const auto& [plain, encoded] : cases) {
    EXPECT_EQ(to_base64(as_bytes(plain)), encoded);
    EXPECT_EQ(from_base64(encoded), to_vector(plain));
  }
  // The 16 bits split into the values 62, 63 and 60. The first two are where the alphabets differ,
  // and this one goes without padding.
  EXPECT_EQ(to_base64(as_bytes("\xFB\xFF"), Base64Alphabet::Url), "-_8");
  EXPECT_EQ(from_base64("Zm\r\n9v"), to_vector("foo"));
  // One character holds only six bits, nothing may follow the padding, and the last text is in the
  // other alphabet.
  for (const auto bad : {"Z", "Zg=a", "-_8"}) EXPECT_FALSE(from_base64(bad)) << bad;
}

}  // namespace
}  // namespace support
