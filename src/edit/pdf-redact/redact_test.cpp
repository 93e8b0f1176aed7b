// What Python cannot reach or see. tests/test_redact.py judges saved files by independent tools.
#include "edit/pdf-redact/redact.h"

#include <gmock/gmock.h>

#include "base/fixtures/interruption.h"
#include "base/fixtures/pdf_builder.h"
#include "base/support/unicode.h"
#include "base/support/work.h"
#include "edit/pdf-redact/matcher.h"
#include "edit/pdf-redact/plan/area_index.h"
#include "edit/pdf-redact/search_redact.h"
#include "model/morsane/testing/values.h"

namespace pdf_redact {
namespace {

using fixtures::ref;
using redact::Redactor;
using search_redact::ByteRange;
using search_redact::Match;
using search_redact::RedactSearchOptions;
using tavorine_morsane::load;
using testing::HasSubstr;
using testing::Not;

// Makes fresh maps, a page tree and a field index for each call, so nothing carries over between
// the cases of a table. A test whose maps or remainder have to live through several calls uses
// search_and_redact itself.
Result<search_redact::SearchRedactReport> search(Document& document, std::string_view text,
                                                 const RedactSearchOptions& options = {}) {
  ReplacedMaps maps;
  return search_and_redact(document, text, options, maps,
                           std::make_shared<const pdf_manip::PageTree>(document),
                           tavorine_forms::FieldIndex(document));
}

Result<RedactOutcome> cover(Document& document, std::vector<RedactArea> areas) {
  ReplacedMaps maps;
  return Redactor(std::move(areas)).apply(document, maps);
}

// Needs a document with at least one page. The string is a copy, made while the content that the
// call returned is still alive.
std::string first_page(const Document& document) {
  return std::string(support::as_text(document.get_page_content(document.page_ids()[0]).value()));
}

TEST(TextMatcher, StepsOverWholeCharactersAfterAnEmptyMatch) {
  // The é takes the bytes 0 and 1, so after the empty match at 0 the search has to go on at 2, not
  // in the middle of a character. There the pattern takes "aA" up to 4. No empty match is reported
  // at 4, where the last one ended, so the next one is at the end, 5.
  const auto matcher = search_redact::build_matcher("A*", false, true).value();
  EXPECT_EQ(matcher.find_all("\u00E9aAb"), (std::vector<ByteRange>{{0, 0}, {2, 4}, {5, 5}}));
}

TEST(SearchAndRedact, PartsWordsWhereThePageDoes) {
  const std::tuple<std::string, std::string_view, size_t> cases[] = {
      {"[(9,631) -1500 (11,594)] TJ", "11", 1},
      {"[(9,631) -1500 (11,594)] TJ", "9,631 11,594", 1},
      {"[(theM) -300 (i) -300 (a)] TJ", "Mia", 0},
      {"[(the ) (M) -300 (i) -300 (a)] TJ", "Mia", 1},
      {"[(L) -300 (e) -300 (e) -900 (M) -300 (i) -300 (a)] TJ", "Lee Mia", 1},
      {"[(1) -9000 (1)] TJ", "11", 0},
      {"[(31) -900 (11)] TJ", "3111", 0},
      {"[(2) -900 (1)] TJ", "21", 0},
      {"[(1) -900 (9) -900 (7) -900 (1)] TJ", "1971", 1},
      {"(21) Tj 0 -11 Td (10) Tj", "11", 0},
      {"(in) Tj 0 -11 Td (or) Tj", "no", 0},
      {"(-) Tj 0 -11 Td (11) Tj", "-11", 0},
      {"[(St.) -167 (John)] TJ", "St.John", 1},
      {"[(St.) -167 (John)] TJ", "St. John", 1},
      {"[(The) -220 (old)] TJ", "Theo", 0},
      {"[(paid) -145 (to) -145 (Ada) -145 (Quill)] TJ", "Ada Quill", 1},
      {"[(paid) -145 (to) -145 (Ada) -145 (Quill)] TJ", "AdaQuill", 1},
      {"[(so) -100 (I) -100 (am) -100 (in)] TJ", "so I am in", 1},
      {"[(J) -120 (R) -120 (R) -120 (Tolkien)] TJ", "J R R Tolkien", 1},
      {"[(in) -50 (form)] TJ", "in form", 0},
      {"1.2 Tc (inform) Tj", "in form", 0},
      {"<0041006400610020005100750069006C006C> Tj", "Ada Quill", 1},
      {"4 Tc (123-45) Tj (-6789) Tj", "123-45-6789", 1},
      {"4 Tc (1) Tj (/) Tj (2) Tj", "1/2", 1},
      {"4 Tc (1) Tj (/) Tj (2) Tj", "1 / 2", 1},
      {"4 Tc (1) Tj (/) Tj 0 Tc (12) Tj", "1/12", 0},
      {"4 Tc (O'Brien) Tj", "O'Brien", 1},
      {"(Ann Lee-) Tj 0 -11 Td (Fox) Tj", "Lee-Fox", 1},
      {"(ann.lee@exam) Tj 0 -11 Td (ple.com) Tj", "ann.lee@example.com", 1},
      {"(call 7731- ) Tj 0 -11 Td (0042) Tj", "7731-0042", 1},
      {"(call 7731- ) Tj 0 -11 Td (0042) Tj", "7731- 0042", 1},
      {"(call 7731-) Tj 0 -11 Td ( 0042) Tj", "7731-0042", 1},
      {"(call 7731-  ) Tj 0 -11 Td (0042) Tj", "7731-", 1},
      {"(to ann@ ) Tj 0 -11 Td (b.org) Tj", "ann@b.org", 1},
      {"(ann.lee@exam ) Tj 0 -11 Td (ple.com) Tj", "ann.lee@example.com", 1},
      {"(- ) Tj 0 -11 Td (11) Tj", "-11", 0},
      {"(1. ) Tj 0 -11 Td (2. ) Tj", "1.2", 0},
      {"(see 1,) Tj 0 -11 Td (234.56) Tj", "1,234", 0},
      {"(Apt. ) Tj 0 -11 Td (2) Tj", "Apt.2", 1},
      {"(in ) Tj 0 -11 Td (or) Tj", "nor", 0},
      {"(I) Tj 0 -11 Td (am) Tj", "I am", 1},
      {"[(T) -300 (H) -300 (E) -900 (P) -300 (L) -300 (A) -300 (N) -300 (S)] TJ 0 -11 Td "
       "[(O) -300 (F) -900 (J) -300 (O) -300 (Y)] TJ",
       "THE PLANS OF JOY", 1},
      {"[(P) -300 (L) -300 (A) -300 (N) -300 (S)] TJ 0 -11 Td (OF JOY) Tj", "PLANS OF", 1},
      {"[(P) -300 (L) -300 (A) -300 (N) -300 (S)] TJ 0 -11 Td [(OF) -300 (JOY)] TJ", "PLANS OF JOY",
       1},
      {"[(P) -300 (L) -300 (A) -300 (N) -300 (S)] TJ 0 -11 Td [(O) -300 (F)] TJ", "PLAN SO", 0},
      {"[(P) -300 (L) -300 (A) -300 (N) -300 (S)] TJ 0 -11 Td [(O) -300 (F)] TJ", "PLANSOF", 0},
      {"[(M) -300 (Y) -900 (P) -300 (L) -300 (A) -300 (N)] TJ 0 -11 Td "
       "[(T) -300 (O) -300 ( ) -600 (W) -300 (I) -300 (N)] TJ",
       "PLAN TO", 1},
      {"[(4) -900 (6) -900 (8)] TJ 0 -11 Td [(7) -900 (5)] TJ", "68 7", 0},
      {"[(3) -900 (4) -900 (6)] TJ 0 -11 Td [(8) -900 (7) -900 (5)] TJ", "6 87", 0},
      {"(J) Tj 0 -11 Td (O) Tj 0 -11 Td (Y) Tj", "JOY", 1},
      {"(Ana Rodri-) Tj 0 -11 Td (guez, Rodriguez) Tj", "Rodriguez", 2},
      {"(Ana Rodri-) Tj 0 -11 Td (guez) Tj", "Rodri-guez", 1},
      {"(Ana Rodri- ) Tj 0 -11 Td (guez) Tj", "Ana Rodriguez", 1},
      {"(Ana Mar-) Tj 0 -11 Td (t\\355nez, P\\351- ) Tj 0 -11 Td (rez) Tj", "Mart\u00EDnez", 1},
      {"(Ana Mar-) Tj 0 -11 Td (t\\355nez, P\\351- ) Tj 0 -11 Td (rez) Tj", "P\u00E9rez", 1},
      {"(VAN DYCK-) Tj 0 -11 Td (MANN) Tj", "DYCKMANN", 1},
      {"(vor-) Tj 0 -11 Td (und nachmittags) Tj", "vor- und", 1},
      // Helvetica sets "BUTTO" 33.9 wide.
      {"(BUTTO) Tj 1 0 0 1 0 99 Tm 0 Tz ( ) Tj 100 Tz 1 0 0 1 33.9 99 Tm (N) Tj", "BUTTON", 1},
      {"(Sm) Tj ET BT /F1 10 Tf 15 99 Td (ith) Tj", "Smith", 1},
      // It sets "94" and "on" 11.12 wide.
      {"(94 ) Tj 11.42 0 Td (73 ) Tj", "9473", 1},
      {"(on ) Tj 11.42 0 Td (ly ) Tj", "only", 0}};
  // In the last two cases a blank of 2.78 follows a word that ends at 11.12, but the next word
  // starts at 11.42 and so lies on that blank. Just 0.3 is left between the words, and they are
  // read as one.
  for (const auto& [content, text, matches] : cases) {
    // Each case loads its own document, since a search takes its matches out.
    Document document = load(fixtures::text_page("BT /F1 10 Tf 0 99 Td " + content + " ET"));
    EXPECT_EQ(search(document, text).value().matches_found, matches) << content << " " << text;
  }
}

TEST(SearchAndRedact, FollowsLinesThatAreDrawnInStrips) {
  // Helvetica sets "Anna Church" 58.36 wide, "Anna " 26.13, and "on" 11.12.
  const std::string start = "(Anna Church) Tj";
  // The first strip holds the left parts of two lines, and the second one their right ends. So in
  // drawing order "Church" is followed by the lower line, and only the place tells that "ill"
  // belongs to it: the upper line ends at 58.36, where "ill" starts. At 59.36 a gap of 1 parts the
  // two, and 5 lower they are no longer on one line.
  const struct {
    std::string first, second;  // strips, from the upper of two lines on
    std::string_view text;
    size_t matches;
  } cases[] = {
      {start + " 0 -11 Td " + start, "58.36 0 Td (ill) Tj 0 -11 Td (ill) Tj", "Churchill", 2},
      {start + " 0 -11 Td " + start, "58.36 0 Td (ill) Tj 0 -11 Td (ill) Tj", "ill Anna", 1},
      {start + " 0 -11 Td (Ann) Tj", "58.36 0 Td (ill) Tj", "ill Ann", 0},
      {start + " 0 -11 Td (Ann) Tj", "58.36 0 Td (i) Tj 0 -99 Td (a) Tj 2.22 99 Td (ll) Tj",
       "Churchill", 1},
      {start + " 0 -11 Td (Ann) Tj", "58.36 0 Td (ill) Tj 50 -11 Td (lives) Tj", "Ann lives", 0},
      // The first letter is a thin one.
      {start + " 0 -11 Td 60 Tz (l) Tj 0 -11 Td (Ann) Tj", "1.33 -11 Td (ater) Tj", "later", 1},
      {start + " 0 -11 Td (Ann) Tj", "59.36 0 Td (ill) Tj", "Churchill", 0},
      {start + " 0 -11 Td (Ann) Tj", "58.36 0 Td ( ill) Tj", "Churchill", 0},
      {start + " 0 -11 Td (Ann) Tj", "58.36 -5 Td (ill) Tj", "Churchill", 0},
      {start + " .3 0 Td " + start + " 0 -11 Td (Ann) Tj", "58.36 0 Td (ill) Tj .3 0 Td (ill) Tj",
       "Churchill", 1},  // struck twice
      // The second part lies on the blank after the first.
      {"(Anna Church ) Tj 0 -11 Td (Ann) Tj", "58.36 0 Td (ill) Tj", "Churchill", 1},
      {".5 Tc (Anna Church ) Tj 0 -11 Td (Ann) Tj", "63.86 0 Td (ill) Tj", "Churchill", 1},
      {"(on ) Tj 0 -11 Td (Ann) Tj", "11.42 0 Td (ly) Tj", "only", 0},
      // Only a column is as far away as several blanks.
      {"(Anna ) Tj 0 -11 Td (Ann) Tj", "26.13 0 Td (Hill) Tj", "Anna Hill", 1},
      {"(Anna    ) Tj 0 -11 Td (Ann) Tj", "34.47 0 Td (Hill) Tj", "Anna Hill", 0}};
  // These turn the page by 0, 90, 180 and 270 degrees. The offsets of 200 bring the turned text
  // back to where coordinates are positive.
  for (const std::string matrix :
       {"1 0 0 1 0 0", "0 1 -1 0 200 0", "-1 0 0 -1 200 200", "0 -1 1 0 0 200"}) {
    for (const auto& [first, second, text, matches] : cases) {
      // Each strip is a text object of its own, so its first Td counts from the origin again.
      // Letter spacing outlives ET, however, so the second strip sets 0 Tc to undo what a first
      // one may have set.
      const std::string font = "BT /F1 10 Tf 0 99 Td ";
      Document document = load(fixtures::text_page(matrix + " cm " + font + first + " ET " + font +
                                                   "0 Tc " + second + " ET"));
      EXPECT_EQ(search(document, text).value().matches_found, matches)
          << matrix << " " << first << " " << second << " " << text;
    }
  }

  // A pattern for signs takes no letter from the start of the next line.
  Document document = load(fixtures::text_page("BT /F1 10 Tf 0 99 Td " + start +
                                               " 0 -11 Td (a, b) Tj 58.36 11 Td (ill) Tj ET"));
  // The one match is the comma. The lower line is drawn between "Church" and "ill", so the text
  // has to be put together across it without giving the pattern a letter.
  EXPECT_EQ(search(document, "[^A-Za-z ]", {.use_regex = true}).value().matches_found, 1);
}

TEST(SearchAndRedact, FollowsAWordPastMarksThatAreDrawnBack) {
  // B, E and H are marks, without a width like F.
  const std::string map = fixtures::stream("", R"(1 begincodespacerange <00> <FF> endcodespacerange
7 beginbfchar <41> <0915> <42> <0941> <43> <0935> <44> <0065> <45> <0301>
<47> <0644> <48> <064E> endbfchar)");
  // At 10 points the A is 7 wide. In the first case the pen goes back 3 to 4, draws the mark,
  // which has no width, and goes forward 3 to 7, just where the A ended, so the C goes on with the
  // word. In the last case it goes forward 6 to 10, which leaves a gap of 3 after the A, and the
  // word ends there.
  const std::tuple<std::string_view, std::string_view, size_t> cases[] = {
      {"[(A) 300 (B) -300 (CC)] TJ", "\u0915\u0941\u0935\u0935", 1},
      {"[(D) 300 (EE) -300 (C)] TJ", "e\u0301\u0301\u0935", 1},
      {"[(G) 1000 (G) 800 (H) 200 (G)] TJ", "\u0644\u0644\u064E\u0644", 1},
      {"(A) Tj -1 4 Td (B) Tj 8 -4 Td (C) Tj", "\u0915\u0941\u0935", 1},
      {"/Span << /ActualText (AB) >> BDC [(A) 300 (F)] TJ EMC [-300 (CC)] TJ", "AB\u0935\u0935", 1},
      {"[(A) 300 (B) -600 (CC)] TJ", "\u0915\u0941\u0935\u0935", 0}};
  for (const auto& [content, text, matches] : cases) {
    fixtures::PdfBuilder pdf;
    const int font = pdf.add(
        "<< /Type /Font /Subtype /Type1 /BaseFont /Sample /FirstChar 65 /LastChar 72 "
        "/Widths [700 0 600 500 0 0 500 0] /ToUnicode " +
        ref(pdf.add(map)) + " >>");
    pdf.add_page("BT /F 10 Tf 0 99 Td " + std::string(content) + " ET",
                 "/Font << /F " + ref(font) + " >>");
    Document document = load(pdf.build());
    EXPECT_EQ(search(document, text).value().matches_found, matches) << content;
  }
}

// Shows A to D as Hebrew letters that are 6 wide, E as the ligature of lam and alef, F as a maqaf,
// and G and H as seen and meem. I is E in a font that names its letters from left to right, J an
// alef, K a vowel mark, L a glyph without text, and M and N the ligatures of "الله" and "الا".
std::string hebrew_page(const std::string& content, const std::string& matrix = "1 0 0 1 0 0",
                        const std::string& font = "/BaseFont /Courier") {
  fixtures::PdfBuilder pdf;
  const int map = pdf.add_stream("", R"(1 begincodespacerange <00> <FF> endcodespacerange
1 beginbfrange <41> <44> <05D0> endbfrange 10 beginbfchar <45> <06440627> <46> <05BE>
<47> <0633> <48> <0645> <49> <06270644> <4A> <0627> <4B> <05B8> <4C> <>
<4D> <0627064406440647> <4E> <062706440627> endbfchar)");
  // The content starts within a text object at 50 99 and has to leave one open, as an ET follows
  // it. Content that draws something else in between therefore closes the text object and opens
  // another.
  pdf.add_page(matrix + " cm BT /F 10 Tf 50 99 Td " + content + " ET",
               "/Font << /F << /Subtype /Type1 " + font + " /ToUnicode " + ref(map) + " >> >>");
  return pdf.build();
}

TEST(SearchAndRedact, LeavesWordsThatHaveTheTextBackwards) {
  // An inline image from 40 to 139 across and from 50 to 149 up, which covers the text at 50 99.
  // It matters whether it comes after the text: then the page does not show the letters, and a
  // match in the stored order counts as well, as it does for the invisible text of 3 Tr. Drawn
  // before the text, it changes nothing.
  const std::string picture = "ET q 99 0 0 99 40 50 cm BI /W 1 /H 1 /BPC 8 /CS /G ID x EI Q BT ";
  // Hebrew is read from the right, so a page that shows (DCBA) says אבגד, and אבג is in it. The
  // codes in drawing order hold גבא too, but that is just the text backwards and must stay. It
  // counts where it makes up a whole word, as after the blank in (D CBA), since a producer may
  // have stored whole words the wrong way round.
  const std::tuple<std::string, std::string_view, size_t> cases[] = {
      // From the left, the page shows "דגבא".
      {"(DCBA) Tj", "אבג", 1},
      {"(DCBA) Tj", "גבא", 0},
      {"[(A) 1200 (B) 1200 (C) 1200 (D)] TJ", "אבג", 1},
      {"[(A) 1200 (B) 1200 (C) 1200 (D)] TJ", "גבא", 0},
      {"(CBA) Tj -6 0 Td (D) Tj", "גבא", 0},
      {"( ) Tj 0 0 Td (BA) Tj -12 0 Td ( ) Tj 0 0 Td (DC) Tj", "בא", 0},
      {"/Span << /ActualText <FEFF05D005D105D205D3> >> BDC (DCBA) Tj EMC", "גבא", 0},
      // Whole words may be drawn backwards.
      {"(DCBA) Tj", "דגבא", 1},
      {"(D CBA) Tj", "גבא", 1},
      {"(CBA) Tj -9 0 Td (D) Tj", "גבא", 1},
      {"(CBAFD) Tj", "גבא", 1},
      // The vowel mark stands over the letter beside it.
      {"[(DK) 600 (CBA)] TJ", "גבא", 0},
      {"[(CBK) 600 (A)] TJ", "גב", 0},
      // Word by word from the right, the page shows "אבג ד".
      {"(CBA) Tj -12 0 Td (D) Tj", "אבג ד", 1},
      {"(CBA) Tj -12 0 Td (D) Tj", "ד אבג", 0},
      {"(CBA) Tj -12 0 Td (D) Tj", "ד אב", 0},
      {"3 Tr (CBA) Tj -12 0 Td (D) Tj", "ד אב", 1},
      // The cells of a table may be read in either order.
      {"(CBA) Tj -24 0 Td (D) Tj", "ד אבג", 1},
      // Struck twice, the second word with thin letters.
      {"(DCBA) Tj .3 0 Td (DCBA) Tj", "גבא", 0},
      {"15 Tz [(C) 500 (CB) 500 (BA) 500 (A)] TJ", "גבא", 1},
      // The true match starts within the other.
      {"(ABBA) Tj", "אבב", 1},
      // The letters of a glyph are in the order in which they are read.
      {"(AEE) Tj", "لالا", 1},
      {"(AEB) Tj", "لا", 1},
      // The page shows "سلام".
      {"(HEG) Tj", "سلام", 1},
      {"(HEG) Tj", "سالم", 0},
      {"(AHEGB) Tj", "سالم", 0},
      {"(G) Tj -6 0 Td (E) Tj -6 0 Td (H) Tj", "سلام", 1},
      {"(G) Tj -6 0 Td (E) Tj -6 0 Td (H) Tj", "سالم", 0},
      {"(HIG) Tj", "سلام", 1},
      // The page shows "سملا" and "لاس".
      {"(EHG) Tj", "ما", 0},
      {"(IHG) Tj", "ما", 0},
      {"(EHG) Tj", "مل", 1},
      {"(EHG) Tj", "ملا", 1},
      {"(G) Tj -6 0 Td (H) Tj -6 0 Td (E) Tj", "ما", 0},
      {"(GE) Tj", "لس", 0},
      {"(GE) Tj", "اس", 1},
      {"(MH) Tj", "ما", 1},
      {"(GN) Tj", "لاس", 1},
      // The page shows "الاسم". Many readers copy it otherwise.
      {"(HGEJ) Tj", "الاسم", 1},
      {"(HGEJ) Tj", "االسم", 1},
      {"3 Tr (HEG) Tj", "سالم", 1},
      {"(HEG) Tj " + picture, "سالم", 1},
      {"(DC-BA) Tj", "ג-ב", 1},
      {"3 Tr (DCBA) Tj", "גבא", 1},
      {"0 1 -1 0 50 50 Tm (DCBA) Tj", "גבא", 0},
      {"-1 0 0 1 99 99 Tm (ABCD) Tj", "גבא", 1},
      {"[(DC) 600 (BA)] TJ", "גבא", 1},
      {"(DCBA) Tj " + picture, "גבא", 1},
      {picture + "/F 10 Tf 50 99 Td (DCBA) Tj", "גבא", 0}};
  // However the page is turned.
  for (const std::string matrix :
       {"1 0 0 1 0 0", "0 1 -1 0 200 0", "-1 0 0 -1 200 200", "0 -1 1 0 0 200"}) {
    for (const auto& [content, text, matches] : cases) {
      Document document = load(hebrew_page(content, matrix));
      EXPECT_EQ(search(document, text).value().matches_found, matches)
          << matrix << " " << content << " " << text;
    }
  }
}

// Beside cells that are two em high, a common blank looks like a thin one.
TEST(SearchAndRedact, KeepsToWordsInFontsWithHighCells) {
  // The cells reach from -600 to 1400, which is 20 at 10 points. A blank of 2.5 is a quarter of
  // the font size but just an eighth of that height, so a measure by the height alone would take
  // it for nothing.
  std::string font = "/BaseFont /Sample /FontDescriptor << /Ascent 1400 /Descent -600 >>";
  font += " /FirstChar 65 /LastChar 76 /Widths [";
  for (int code = 65; code <= 76; ++code) font += "600 ";
  font += "]";
  // The page shows "אב גד".
  const std::string phrase = "[(DC) -250 (BA)] TJ";
  // In the third case the pen goes from 50 to 35.5 and draws 12, up to 47.5, which leaves the same
  // 2.5 as in the phrase. A gap of 1.5 parts nothing. In the last case L reaches from 12 to 18 and
  // the pen goes back to 14.5: the letters are 2.5 apart again, but the stroke fills that space.
  const std::tuple<std::string, std::string_view, size_t> cases[] = {
      {phrase, "בג", 0},
      {phrase, "אבג", 0},
      {"(BA) Tj -14.5 0 Td (DC) Tj", "אבג", 0},
      {phrase, "אבגד", 1},
      {phrase, "אב גד", 1},
      {phrase, "ב ג", 1},
      {phrase, "ב\u200Cג", 1},
      {"[(DC) -150 (BA)] TJ", "אבג", 1},
      // The stroke draws the word out.
      {"[(DCL) 350 (BA)] TJ", "אבג", 1}};
  for (const auto& [content, text, matches] : cases) {
    Document document = load(hebrew_page(content, "1 0 0 1 0 0", font));
    EXPECT_EQ(search(document, text).value().matches_found, matches) << content << " " << text;
  }
}

// TeX draws a line from the left, and so each hamza right before its letter.
TEST(SearchAndRedact, FindsLettersWhoseHamzaIsDrawnBeforeThem) {
  // A is an alef, B a hamza without a width, C a heh, D a meem, and E an alef with a hamza.
  const std::tuple<std::string, std::string_view, size_t> cases[] = {
      {"[(DBA) -300 (BCD)] TJ", "أم", 1},
      {"(DBA) Tj", "أم", 1},
      {"(DBA) Tj", "ام", 1},
      {"(CBAD) Tj", "أم", 0},
      {"[(DA) -300 (BCD)] TJ", "أم", 0},
      {"[(DA) -300 (BCD)] TJ", "ام", 1},
      {"(EBCD) Tj", "مه\u0654أ", 1}};
  for (const auto& [content, text, matches] : cases) {
    fixtures::PdfBuilder pdf;
    const int map = pdf.add_stream("", R"(1 begincodespacerange <00> <FF> endcodespacerange
5 beginbfchar <41> <0627> <42> <0654> <43> <0647> <44> <0645> <45> <0623> endbfchar)");
    pdf.add_page("BT /F 10 Tf 50 99 Td " + content + " ET",
                 "/Font << /F << /Subtype /Type1 /BaseFont /Sample /FirstChar 65 /LastChar 69"
                 " /Widths [600 0 600 600 600] /ToUnicode " +
                     ref(map) + " >> >>");
    Document document = load(pdf.build());
    EXPECT_EQ(search(document, text).value().matches_found, matches) << content << " " << text;
  }
}

// Office programs draw the dots of some ligatures as glyphs that have the text of the second
// letter.
TEST(SearchAndRedact, TakesDotsForTheLetterThatTheyHaveTheTextOf) {
  // A is an ain, B a waw, C, E and H are dots, D is a sheen with the shape of a reh, F a kaf, and G
  // a vowel mark. I is a blank, and J a comma.
  const std::string word = "(AB) Tj 3 Ts [-750 (C)] TJ 0 Ts [750 (DF)] TJ";  // "کشروع"
  // `left` is what stays of the letters, in drawing order. C and D draw one ligature together, so
  // a match for one of its two letters takes both glyphs: روع leaves just the F, though the sheen
  // was not sought, and کش leaves AB, without the dots that have the text of the reh.
  const struct {
    std::string content;
    std::string_view text;
    size_t matches;
    std::string_view left;
  } cases[] = {{word, "شروع", 1, "F"},
               {word, "روع", 1, "F"},
               {word, "کش", 1, "AB"},
               {word, "عورش", 0, "ABCDF"},
               {"(AB) Tj 7.4 Ts [-750 (C)] TJ 0 Ts [750 (DF)] TJ", "شروع", 1, "F"},
               // Drawn again to look bold.
               {word + " -.2 0 Td " + word, "شروع", 1, "FF"},
               {"[(AB) -750 (C) 550 (E) 200 (DF)] TJ", "شروع", 1, "F"},
               {"[(AB) -200 (E) -550 (C) 750 (DF)] TJ", "شروع", 1, "F"},
               {"[(AB) -200 (E) -550 (C) 750 (DF)] TJ", "روع", 1, "F"},
               // The left ones have the text of the ligature, so the others tell the first letter.
               {"[(AB) -200 (H) -550 (C) 750 (DF)] TJ", "رشوع", 1, "F"},
               {"30 0 Td (F) Tj -30 0 Td [-200 (H) -550 (C) 750 (DB)] TJ", "ورش", 1, "F"},
               // Beside Latin texts that were drawn one by one from the right.
               {"(LLIJKKI) Tj " + word, "کشروع KK, LL", 1, ""},
               {"(ABGDF) Tj", "\u064Fوع", 1, "DF"},
               // After a line that ends farther on the right, and before another one.
               {"30 20 Td (B) Tj -30 -20 Td [-750 (C) 750 (D)] TJ 0 20 Td (A) Tj 12 -20 Td (F) Tj",
                "کشر", 1, "BA"}};
  for (const auto& c : cases) {
    fixtures::PdfBuilder pdf;
    const int map = pdf.add_stream("", R"(1 begincodespacerange <00> <FF> endcodespacerange
12 beginbfchar <41> <0639> <42> <0648> <43> <0631> <44> <0634> <45> <064A> <46> <06A9>
<47> <064F> <48> <0634> <49> <0020> <4A> <002C> <4B> <004B> <4C> <004C> endbfchar)");
    pdf.add_page("BT /T 10 Tf 50 99 Td " + c.content + " ET",
                 "/Font << /T << /Subtype /Type1 /BaseFont /Sample /FirstChar 65 /LastChar 76"
                 " /Widths [600 600 0 1200 0 600 0 0 300 300 600 600] /ToUnicode " +
                     ref(map) + " >> >>");
    Document document = load(pdf.build());
    EXPECT_EQ(search(document, c.text).value().matches_found, c.matches) << c.content << c.text;
    std::string left;
    bool is_shown = false;
    // Collects what stands between parentheses in the content, and so leaves out operators and
    // font names. None of the codes used here is itself a parenthesis, which would upset this.
    for (const char letter : first_page(document)) {
      if (letter == '(' || letter == ')') {
        is_shown = letter == '(';
      } else if (is_shown) {
        left += letter;
      }
    }
    EXPECT_EQ(left, c.left) << c.content << c.text;
  }
}

TEST(SearchAndRedact, FollowsTurnedLinesThatAreDrawnFromTheRight) {
  // From the left, the line shows "דג־בא". It runs up the page.
  const std::string name = "0 1 -1 0 99 50 Tm 18 0 Td (BA) Tj -6 0 Td (F) Tj -12 0 Td (DC) Tj ";
  const std::tuple<std::string, std::string_view, size_t> cases[] = {
      {name, "אב־גד", 1},
      {name, "ג־בא", 0},
      {name + "1 0 0 1 50 99 Tm (DCBA) Tj", "אבגד", 1},
      // The letters of an arc belong together.
      {".8 .6 -.6 .8 50 50 Tm (C) Tj .6 .8 -.8 .6 55 54 Tm (B) Tj 0 1 -1 0 60 59 Tm (A) Tj", "אבג",
       1}};
  for (const auto& [content, text, matches] : cases) {
    Document document = load(hebrew_page(content));
    EXPECT_EQ(search(document, text).value().matches_found, matches) << content << " " << text;
  }
}

TEST(SearchAndRedact, CountsTheWorkOnTextThatIsRepeatedBackwards) {
  // With a count of 50 the phrase has 150 letters, and with 3000 the page has 9000.
  const auto repeated = [](std::string_view syllable, int count) {
    std::string text;
    for (int i = 0; i < count; ++i) text += syllable;
    return text;
  };
  // From the right, this page says גבא 3000 times. The phrase made of אבג is that text backwards:
  // in drawing order it fits at 2951 starts, and none of these is what the page says. This is the
  // costly case, which has to run into the limit. The other phrase must stay within it.
  const std::string page = hebrew_page("(" + repeated("ABC", 3000) + ") Tj");
  for (const bool is_backwards : {false, true}) {
    Document document = load(page);
    // Made after the document is loaded, so that just the search counts against it.
    const support::WorkLimit limit(50'000'000);
    const auto redact = [&] {
      EXPECT_TRUE(search(document, repeated(is_backwards ? "אבג" : "גבא", 50)));
    };
    if (is_backwards) {
      EXPECT_THROW(redact(), support::WorkLimitExceeded);
    } else {
      redact();
    }
  }
}

// Each letter that stays would be held against every image.
TEST(SearchAndRedact, SparesItsWorkAmongManyImages) {
  std::string content;
  for (int i = 0; i < 2000; ++i) content += "(HEG ) Tj ";
  // Lifts the images 900 above the text. If one were drawn over it, the stored order would count,
  // and سالم would be found as in the cases with a picture.
  content += "ET 1 0 0 1 0 900 cm ";
  for (int i = 0; i < 2000; ++i) content += "BI /W 1 /H 1 /BPC 8 /CS /G ID x EI ";
  Document document = load(hebrew_page(content + "BT"));
  const support::WorkLimit limit(100'000'000);
  EXPECT_EQ(search(document, "سالم").value().matches_found, 0U);
}

TEST(TextMatcher, FindsCharactersThatLookAlike) {
  // Likeness does not carry over from one pair to the next. The Farsi yeh is like the Arabic yeh
  // and like the alef maksura, but these two are not like each other, so على does not find علي.
  // The same goes for ه, which finds both of its variants, while they do not find one another. So
  // letters cannot just be folded into one form on both sides.
  const struct {
    std::string_view sought, text;
    bool is_found;
  } cases[] = {{"IR-109", "IR-١٠٩", true},
               {"IR-109", "IR-۱۰۹", true},
               {"۱۰۹", "109", true},
               {"١٠٩", "۱۰۹", true},
               {"109", "۱۰۸", false},
               {"كريم", "کریم", true},
               {"کریم", "كريم", true},
               {"على", "علی", true},
               {"علی", "على", true},
               {"علي", "على", false},
               {"على", "علي", false},
               {"وقفه", "وقف\u06BE", true},
               {"وقفه", "وقف\u06D5", true},
               {"وقف\u06BE", "وقفه", true},
               {"وقف\u06D5", "وقفه", true},
               {"وقف\u06BE", "وقف\u06D5", false},
               // "خانهٔ", as it is read and as it stands.
               {"خانه\u0654 من", "خان\u06C0 من", true},
               {"خانه\u0654 من", "نم \u06C0ناخ", true},
               {"خانه\u0654 من", "خانه\u0654 من", true},
               {"خانه\u0654 من", "خان\u06D5\u0654 من", true},
               {"خان\u06C0 من", "خانه\u0654 من", true},
               {"خان\u06C0 من", "نم \u0654هناخ", true},
               {"خان\u06C0 من", "خان\u06C0 من", true},
               {"خان\u06C0 من", "نم \u06C0ناخ", true},
               {"خانه", "خان\u06C0", false},
               {"خان\u06C0", "خانه", false},
               {"20%", "۲۰٪", true},
               {"۲۰٪", "20%", true},
               // Only ASCII digits keep their order after Hebrew or Arabic text.
               {"١٢-٣٤ محمد", "دمحم 12-34", true},
               // Arabic ones do not even after other letters.
               {"משה ١٢-٣٤", "٣٤-١٢ השמ", true},
               {"משה 12-34", "٣٤-١٢ השמ", true},
               {"משה ١٢-٣٤", "34-12 השמ", false}};
  for (const auto& c : cases) {
    for (const bool case_sensitive : {true, false}) {
      const auto matcher = search_redact::build_matcher(c.sought, case_sensitive, false).value();
      EXPECT_EQ(matcher.is_in(c.text), c.is_found) << c.sought << " in " << c.text;
    }
  }
  // A pattern means what it says: its class takes ASCII digits and no others, while the same
  // digits typed as plain text find their Arabic and Persian forms.
  EXPECT_FALSE(search_redact::build_matcher("[0-9]", true, true).value().is_in("۱۰۹"));

  // From the right, the first line gives IR١٢ and then ٣٤, so the number is found whichever digits
  // it was typed with. ASCII digits after Latin letters keep running from the left, so the second
  // line says 34-IR12, which is another number.
  for (const std::u32string_view text : {U"٣٤-IR١٢ مقر", U"34-IR12 مقر"}) {
    std::vector<PositionedChar> line;
    for (const char32_t c : text) {
      const double x = 6.0 * line.size();
      const auto glyph = static_cast<uint32_t>(line.size());
      line.push_back({.box = {x, 0, x + 6, 10}, .ch = c, .glyph = glyph});
    }
    for (const std::string_view number : {"IR١٢-٣٤", "IR12-34"}) {
      const auto matcher = search_redact::build_matcher(number, true, false).value();
      EXPECT_EQ(matcher.find_among(line).size(), text[0] == U'3' ? 0u : 1u) << number;
    }
  }
}

TEST(TextMatcher, FindsWhatIsPrintedForWhatIsTyped) {
  // Points count in one direction: שלום finds the pointed word, but typed with its points it does
  // not find the plain one, as that has less than was asked for. The ending of شكراً is more
  // lenient. It is found before or after its alef, and also where the printed word leaves it out.
  // Yet a mark is never ignored as far as to join two words, as in كتابجديد.
  const struct {
    std::string_view typed, printed;
    bool is_found = true;
  } cases[] = {
      {"O'Brien", "O’Brien"},
      {"O’Brien", "O'Brien"},
      {"\"Ada\"", "«Ada»"},
      {"\"Ada\"", "„Ada“"},
      {"1990-95", "1990–95"},
      {"5 \u03BCm", "5 \u00B5m"},
      {"No. 12", "Ｎｏ．　１２"},
      {"12.5", "۱۲٫۵"},
      // Signs alone mean just themselves, but for hyphens.
      {"–", "-", false},
      {"\"", "”", false},
      {",", "٬", false},
      {"%", "％", false},
      {"-", "\u2010"},
      // As they stand: "צה״ל", "עמודים 10–12", "עמודים 10-12" and, in English text, "עמ׳ Levi".
      {"צה\"ל", "ל״הצ"},
      {"עמודים 10-12", "12–10 םידומע"},
      {"עמודים 10-12", "10-12 םידומע"},
      {"עמודים 10-12", "12-10 םידומע", false},
      {"עמ' Levi", "׳מע Levi"},
      {"בתל-אביב 10-12", "12–10 ביבא-לתב"},
      // Office programs set Latin letters and digits apart.
      {"2018年3月", "2018 年 3 月"},
      {"2018 年 3 月", "2018年3月"},
      {"한글2018판", "한글 2018 판"},
      {"年度報告", "年度 報告", false},
      {"年度 報告", "年度報告", false},
      {"IR109", "IR 109", false},
      // A wide sign has its blank in its own cell.
      {"電話: 03", "電話：03"},
      {"電話:03", "電話 ：　03"},
      {"5% (税込) : 3", "5%（税込）：3"},
      {"電話: 03", "電話:03", false},
      {"電話:03", "電話: 03", false},
      {"電話 03", "電話：03", false},
      {"(", "（", false},
      // Vowel points.
      {"بناء على", "بناءً على"},
      {"بناء على", "ىلع ًءانب"},
      {"شكراً", "شكرًا"},
      {"شكراً", "شكرا"},
      {"שלום", "שָׁלוֹם"},
      {"שָׁלוֹם", "שלום", false},
      {"كتابجديد", "كتابٌ جديد", false},
      {"اب", "اٌ", false},
      {"\u064B", "\u064C", false},
      {"خانه من", "خانه\u0654 من", false}};
  for (const auto& c : cases) {
    const auto matcher = search_redact::build_matcher(c.typed, true, false).value();
    EXPECT_EQ(matcher.is_in(c.printed), c.is_found) << c.typed << " in " << c.printed;
  }
  for (const std::string_view city : {"İZMİR", "ızmır", "izmir"}) {
    const auto matcher = search_redact::build_matcher(city, false, false).value();
    for (const std::string_view text : {"İzmir", "Izmir", "IZMIR"})
      EXPECT_TRUE(matcher.is_in(text));
    EXPECT_FALSE(search_redact::build_matcher(city, true, false).value().is_in("İzmir"));
  }
  // Somebody may copy a whole page, with its vowel points.
  for (const std::string_view line : {"חברת Acme גדלה מאוד ", "ذهب Acme شكرًا إلى 12 "}) {
    // The phrases have 5800 and 6380 characters. The matcher must still be built, as value() has
    // nothing to give otherwise, and the page must be found in itself.
    std::string page;
    for (int i = 0; i < 290; ++i) page += line;
    EXPECT_TRUE(search_redact::build_matcher(page, true, false).value().is_in(page)) << line;
  }
  // Signs are redacted whole.
  for (const auto& [typed, left] :
       std::initializer_list<std::pair<std::string_view, std::string_view>>{
           {"業 (全8", "作█）、"},
           {"(全8", "作業█）、"},
           {"全8)", "作業（█、"},
           {"全8", "作業（█）、"}}) {
    // The typed brackets are ASCII and the printed ones wide, with their blank in their own cell,
    // so "業 (" takes 業（ whole. One █ stands for a match of any length here. A bracket that was not
    // typed stays: 全8 leaves both of them around the █.
    const auto matcher = search_redact::build_matcher(typed, true, false).value();
    EXPECT_EQ(matcher.black_out("作業（全8）、"), left) << typed;
  }
  // The points go with their letters.
  const auto thanks = search_redact::build_matcher("شكرا", true, false).value();
  // The first word was typed without its ending, which goes all the same. The second word keeps
  // its own, as no letter before it is part of a match.
  EXPECT_EQ(thanks.black_out("شكراً جزيلاً"), "█ جزيلاً");
}

TEST(TextMatcher, FindsRightToLeftLettersInEitherOrder) {
  // The second line below is the first one backwards, letter by letter, as programs store it that
  // write text as it stands from left to right. The third one has just its words swapped, which is
  // neither of these orders, so it must not match.
  const auto matcher = search_redact::build_matcher("משה כהן", true, false).value();
  EXPECT_TRUE(matcher.is_in("יד משה כהן"));
  EXPECT_TRUE(matcher.is_in("ןהכ השמ די"));
  EXPECT_FALSE(matcher.is_in("כהן משה"));
  // Fonts name a bracket by its meaning, or by its shape.
  const auto with_brackets = search_redact::build_matcher("משה (כהן)", true, false).value();
  EXPECT_TRUE(with_brackets.is_in(")ןהכ( השמ"));
  EXPECT_TRUE(with_brackets.is_in("(ןהכ) השמ"));
  const auto is_in = [](std::string_view phrase, std::string_view line) {
    return search_redact::build_matcher(phrase, true, false).value().is_in(line);
  };
  // Here the phrase has one bracket of the pair. Both lines run backwards, and they differ in
  // whether the bracket is stored by its meaning or by its shape, so either form has to do.
  EXPECT_TRUE(is_in("משה (כהן", ")גנז ןהכ( השמ"));
  EXPECT_TRUE(is_in("משה (כהן", "(גנז ןהכ) השמ"));
  EXPECT_TRUE(is_in("כהן), משה", "השמ ,(ןהכ"));
  // Within a word, the other direction is that of another bracket.
  EXPECT_FALSE(is_in("ילד(ה", "(ילד)ה"));
}

TEST(TextMatcher, LeavesStoredWordsThatHaveTheTextBackwards) {
  // Backwards this is مین, with which تامین happens to end. Forwards the phrase is taken even
  // inside a word, so نیمه leaves █ه. Backwards it has to be a word of its own, as in "مین یلع",
  // and neither a letter right beside it nor one after a vowel mark will do.
  const auto matcher = search_redact::build_matcher("نیم", true, false).value();
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"تامین", "تامین"},
      {"نیم تامین", "█ تامین"},
      {"تامـــین، نیمه", "تامـــین، █ه"},
      {"تاَمین", "تاَمین"},
      {"مینَا", "مینَا"},
      {"مینَ ا", "█َ ا"},
      {"نیممین", "█مین"},
      // Some programs store titles as they stand from left to right.
      {"مین یلع", "█ یلع"}};
  for (const auto& [text, left] : cases) {
    EXPECT_EQ(matcher.is_in(text), text != left) << text;
    // A case whose two texts are equal is one without a match, so there is nothing to black out.
    if (text == left) continue;
    EXPECT_EQ(matcher.black_out(text), left);
  }
  // This is the text that is left alone above. As the text of a single glyph it does match, so the
  // two questions cannot share one answer.
  EXPECT_TRUE(matcher.is_in_glyph("تامین"));
}

TEST(TextMatcher, FindsAWordHoweverFarItIsDrawnOut) {
  const auto matcher = search_redact::build_matcher("بنـاء", true, false).value();
  // The phrase has one stroke and the text three, so their number does not matter. The next text
  // lacks the hamza at the end: strokes may be passed over, but letters may not.
  EXPECT_TRUE(matcher.is_in("بنـــاء"));
  EXPECT_FALSE(matcher.is_in("بنا"));
}

TEST(TextMatcher, ReadsTheLettersOfALigatureInEitherOrder) {
  // The name stands from left to right, and one glyph has the text of two letters.
  const std::u32string_view glyphs[] = {U"\u0621", U"\u0644\u0627", U"\u0639"};
  std::vector<PositionedChar> characters;
  // Both letters of the middle glyph get the number 1. The glyphs are read from the last to the
  // first, but within one glyph the lam stays before the alef, which gives ع, لا and ء. If all
  // characters were just turned round, the alef would come first.
  for (uint32_t i = 0; i < 3; ++i) {
    for (const char32_t c : glyphs[i]) characters.push_back({.ch = c, .glyph = i});
  }
  // The second spelling uses presentation forms, one of which stands for lam and alef together.
  for (const std::string_view name : {"علاء", "ﻋﻼء"}) {
    const auto matcher = search_redact::build_matcher(name, true, false).value();
    EXPECT_EQ(matcher.find_among(characters).size(), 1u) << name;
  }
}

// Characters that are 6 wide and 10 high, from left to right.
void draw(std::u32string_view line, double x, double y, std::vector<PositionedChar>& page) {
  // The glyph number is the index in the page, so several calls go on with one count, and the
  // ranges of a match can be read off the drawn strings. The first character of each call starts a
  // new line, also where the call adds another part at the same height.
  for (size_t i = 0; i < line.size(); ++i, x += 6) {
    page.push_back({.box = {x, y, x + 6, y + 10},
                    .ch = line[i],
                    .glyph = static_cast<uint32_t>(page.size()),
                    .separation = i == 0 ? Separation::NewLine : Separation::None});
  }
}

TEST(TextMatcher, FollowsTextFromTheRightOverALineEnd) {
  // Lines stand from left to right, so the text starts at the start of the first one.
  const struct {
    // The ranges count over both lines. In the first case the upper line takes 0 to 6, with משה at
    // its left end, where a line from the right stops. The lower one takes 7 to 12, with כהן at
    // its right end from 10 on. So one match comes as {0, 3} and {10, 13}, the second marked as a
    // further part. In the last case the lines say Quill first and then Ada, which is not the
    // phrase.
    std::string_view text;
    std::u32string_view lines[2];
    std::vector<Match> matches;
  } cases[] = {{"משה כהן", {U"השמ אוה", U"רג ןהכ"}, {{0, 3}, {10, 13, true}}},
               {"משה-כהן", {U"-השמ הז", U"רג ןהכ"}, {{0, 4}, {10, 13, true}}},
               {"03-1234567", {U"-03 אוה", U"רג 1234567"}, {{0, 3}, {10, 17, true}}},
               {"Ada Quill", {U"Quill אוה", U"רג Ada"}, {}}};
  for (const auto& c : cases) {
    std::vector<PositionedChar> characters;
    draw(c.lines[0], 0, 20, characters);
    draw(c.lines[1], 0, 5, characters);
    const auto matcher = search_redact::build_matcher(c.text, true, false).value();
    EXPECT_EQ(matcher.find_among(characters), c.matches) << c.text;
    // Beside another cell of a table.
    draw(U"אבג", 90, 20, characters);
    draw(U"גבא", 90, 5, characters);
    EXPECT_EQ(matcher.find_among(characters), c.matches) << c.text;
  }
}

TEST(TextMatcher, FollowsTextOverALineEndPastAHighHamza) {
  // "نام علی" and "صدیق خانهٔ", as they stand.
  std::vector<PositionedChar> page;
  draw(U"یلع مان", 0, 20, page);
  draw(U"هناخ ", 0, 5, page);
  // It belongs to the heh at the left end of the lower line, but from 12 to 22 it reaches into
  // both lines, which stand at 5 to 15 and 20 to 30. It must neither become a line between them
  // nor be taken as the end of the upper one, as علی is followed by صدیق.
  page.push_back({.box = {0, 12, 0, 22}, .ch = U'\u0654', .glyph = 12});
  draw(U"قیدص", 30, 5, page);
  const auto matcher = search_redact::build_matcher("علی صدیق", true, false).value();
  EXPECT_EQ(matcher.find_among(page), (std::vector<Match>{{0, 3}, {13, 17, true}}));
}

TEST(TextMatcher, FollowsPhrasesOfBothDirections) {
  // "חברת Acme Ltd", "מאת רות" and "Bauer 2020 חזר", as they stand.
  std::vector<PositionedChar> page;
  // This line is read from the right, but its English part from the left: first חברת at 9 to 12,
  // then Acme at 0 to 3, and Ltd at 5 to 7 last. So "חברת Acme" has a hole where Ltd stands and
  // comes as two ranges, listed by their place on the page and not as they are read. The full
  // phrase fills the hole and is the single range {0, 13}.
  draw(U"Acme Ltd תרבח", 0, 35, page);
  draw(U"תור תאמ", 18, 20, page);
  draw(U"רזח Bauer 2020", 0, 5, page);
  const std::pair<std::string_view, std::vector<Match>> cases[] = {
      {"חברת Acme", {{0, 4}, {8, 13, true}}},
      {"חברת Acme Ltd", {{0, 13}}},
      {"רות Bauer", {{13, 16}, {24, 29, true}}},
      {"Ltd מאת", {{5, 8}, {17, 20, true}}},
      {"Acme רות", {}},
      {"2020 חזר", {{20, 24}, {30, 34, true}}}};
  for (const auto& [phrase, matches] : cases) {
    const auto matcher = search_redact::build_matcher(phrase, true, false).value();
    EXPECT_EQ(matcher.find_among(page), matches) << phrase;
  }
  const auto matcher = search_redact::build_matcher("חברת Acme", true, false).value();
  // With the five blanks drawn first, as none of them tells anything.
  std::vector<PositionedChar> blanks_first = page;
  // Only the order changes here, as each character keeps its box and its glyph number. Acme moves
  // from 0 to 5, and חברת from 9 to 12, since two of the blanks stood before it already. The blank
  // at 8 was in the second range above and now lies outside, so that range has four characters and
  // not five.
  std::ranges::stable_partition(blanks_first, support::is_whitespace, &PositionedChar::ch);
  EXPECT_EQ(matcher.find_among(blanks_first), (std::vector<Match>{{5, 9}, {12, 16, true}}));
  // With the first word in another cell.
  for (PositionedChar& character : std::span(page).first(4)) {
    character.box.x0 -= 12;
    character.box.x1 -= 12;
  }
  EXPECT_TRUE(matcher.find_among(page).empty());
}

TEST(TextMatcher, FindsNumbersAloneOnALineAsTheyAreRead) {
  const auto matcher = search_redact::build_matcher("1386 - 1391", true, false).value();
  // Each of these shows 1391 on the left. Arabic and Persian digits make the line run from the
  // right, so it says 1386 - 1391 and matches. A line of ASCII digits alone is read from the left,
  // with 1391 first, even though the line above it is Arabic.
  for (const std::u32string_view line : {U"۱۳۹۱ - ۱۳۸۶", U"١٣٩١ - ١٣٨٦", U"1391 - 1386"}) {
    std::vector<PositionedChar> page;
    draw(U"لاس", 0, 20, page);
    draw(line, 0, 5, page);
    EXPECT_EQ(matcher.find_among(page).size(), line[0] == U'1' ? 0u : 1u);
  }
}

TEST(TextMatcher, TellsNumbersThatGoOnFromNeighbours) {
  const struct {
    double letter_spacing = 0;
    double gap = 0;  // before the last digit
    double last_height = 10;
    bool is_part = true;
  } cases[] = {{},
               {.letter_spacing = 1.2, .gap = 1.2},
               // In the next column of a tight table.
               {.gap = 1.2, .is_part = false},
               // A note, as browsers raise it.
               {.last_height = 8.3, .is_part = false}};
  for (const auto& c : cases) {
    std::vector<PositionedChar> page;
    draw(U"20123", 0, 0, page);
    for (size_t i = 1; i < page.size(); ++i) {
      // The digits 1 to 3 move by one spacing more each, and the last one by three spacings and
      // its own gap. With 1.2 for both, the shifts are 1.2, 2.4, 3.6 and 4.8, an even row. With
      // the gap alone just the last digit moves, and it no longer belongs to the number.
      const double shift = i < 4 ? c.letter_spacing * i : c.letter_spacing * 3 + c.gap;
      page[i].box.x0 += shift;
      page[i].box.x1 += shift;
    }
    // The top stays at 10, so a digit that is 8.3 high starts at 1.7 and stands raised.
    page[4].box.y0 = 10 - c.last_height;
    const auto matcher = search_redact::build_matcher("2012", true, false).value();
    // The match is the same each time. What changes is its last field, which tells whether the
    // number goes on after it, as 2012 does in 20123.
    EXPECT_EQ(matcher.find_among(page), (std::vector<Match>{{0, 4, false, c.is_part}}))
        << c.letter_spacing << " " << c.gap << " " << c.last_height;
  }
}

TEST(TextMatcher, FindsNoNullCharacters) {
  std::vector<PositionedChar> page;
  draw(U"Acme", 0, 20, page);
  draw(U"תור", 0, 5, page);
  for (const size_t length : {1, 4}) {
    // A phrase of nulls names nothing that can be drawn. It must not fit between the two lines or
    // where the direction changes, and it is not even found in the same string.
    const std::string nulls(length, '\0');
    const auto matcher = search_redact::build_matcher(nulls, true, false).value();
    EXPECT_TRUE(matcher.find_among(page).empty()) << length;
    EXPECT_FALSE(matcher.is_in(nulls)) << length;
  }
}

TEST(TextMatcher, FollowsTextFromTheRightPastCoveredBlanks) {
  // The second part, which goes on to the left of the first, ends at x = 12.
  const std::tuple<double, std::string_view, size_t> cases[] = {
      {12, "לוי", 1}, {12.3, "לוי", 1}, {14, "לוי", 0}, {14, "ל וי", 1}};
  for (const auto& [x, name, matches] : cases) {
    // Each blank is 3 wide and lies under a letter of 6 that starts in the same place, so it parts
    // nothing. What counts is the space between 12, where the second part ends, and x. For 12 and
    // 12.3 the name is one word, and for 14 the space of 2 is a blank.
    const PositionedChar characters[] = {
        {.box = {x, 0, x + 3, 10}, .ch = ' ', .glyph = 0, .separation = Separation::NewLine},
        {.box = {x, 0, x + 6, 10}, .ch = U'ל', .glyph = 1},
        {.box = {0, 0, 3, 10}, .ch = ' ', .glyph = 2, .separation = Separation::Gap},
        {.box = {0, 0, 6, 10}, .ch = U'י', .glyph = 3},
        {.box = {6, 0, 12, 10}, .ch = U'ו', .glyph = 4}};
    const auto matcher = search_redact::build_matcher(name, true, false).value();
    const auto found = matcher.find_among(characters);
    // A match can come in several ranges, and all but the first are marked as further parts, so
    // this counts matches and not ranges.
    EXPECT_EQ(std::ranges::count(found, false, &Match::is_further_part), matches) << x << name;
  }
  // "مهٔ 5", where the mark and its letter begin on the blank.
  const PositionedChar marked[] = {{.box = {6, 0, 9, 10}, .ch = U' ', .glyph = 0},
                                   {.box = {6, 0, 6, 10}, .ch = U'\u0654', .glyph = 1},
                                   {.box = {6, 0, 12, 10}, .ch = U'ه', .glyph = 2},
                                   {.box = {12, 0, 18, 10}, .ch = U'م', .glyph = 3},
                                   {.box = {0, 0, 6, 10}, .ch = U'5', .glyph = 4}};
  const auto matcher = search_redact::build_matcher("مه\u0654 5", true, false).value();
  // The range takes the mark, the heh, the meem and the 5. It leaves out the drawn blank at 0,
  // although the phrase has one and the 5 touches the heh.
  EXPECT_EQ(matcher.find_among(marked), (std::vector<Match>{{1, 5}}));
  // At the left end of its line, the mark still starts it.
  EXPECT_TRUE(matcher.find_among(std::span(marked).first(4)).empty());
}

TEST(TextMatcher, FollowsTextFromTheRightPastMarksThatAreDrawnBeforeTheirLetters) {
  // "ליִו" in three parts, where the mark lies over the right half of its letter.
  const PositionedChar parts[] = {{.box = {12, 0, 18, 10}, .ch = U'ל', .glyph = 0},
                                  {.box = {6, 0, 9, 10}, .ch = U' ', .glyph = 1},
                                  {.box = {11, -2, 11, 8}, .ch = U'\u05B4', .glyph = 2},
                                  {.box = {6, 0, 12, 10}, .ch = U'י', .glyph = 3},
                                  {.box = {0, 0, 3, 10}, .ch = U' ', .glyph = 4},
                                  {.box = {0, 0, 6, 10}, .ch = U'ו', .glyph = 5}};
  // "לִי", whose mark hangs over the second letter.
  const PositionedChar hanging[] = {parts[0], parts[2], parts[3]};
  // The mark of the second letter, drawn before the first one or a letter of the next line.
  const PositionedChar mark = {.box = {7, -2, 7, 8}, .ch = U'\u05B4', .glyph = 2};
  // The mark comes first and the ל right after it, but at 7 it lies outside that letter, which
  // takes 12 to 18. It belongs to the י at 6 to 12, which is drawn last.
  const PositionedChar beside[] = {mark, parts[0], parts[5], parts[3]};
  // The ל stands a line higher, from 12 to 22, and starts at 10, so the mark at 11 lies under it.
  // It was drawn after the י of its own line and must not go to the other one.
  const PositionedChar below[] = {
      parts[3], parts[2], {.box = {10, 12, 16, 22}, .ch = U'ל', .separation = Separation::NewLine}};
  // In `parts` and in `hanging` the mark is in the same place, within the second letter, so only
  // the drawing order tells them apart. In `parts` a blank comes between the ל and the mark, which
  // then goes with the י after it. In `hanging` it follows the ל directly and stays with it.
  const std::tuple<std::string_view, std::span<const PositionedChar>, size_t> cases[] = {
      {"ליִו", parts, 1},  {"ליִ", parts, 1},   {"לי", parts, 1},   {"לִי", hanging, 1},
      {"ליִ", hanging, 0}, {"ליִו", beside, 1}, {"לִיו", beside, 0}, {"לִ", below, 0}};
  for (const auto& [text, page, matches] : cases) {
    const auto found = search_redact::build_matcher(text, true, false).value().find_among(page);
    EXPECT_EQ(std::ranges::count(found, false, &Match::is_further_part), matches) << text;
  }
}

TEST(TextMatcher, FollowsAWordPastTheShadowsOfItsParts) {
  using Parts = std::vector<std::pair<std::u32string_view, double>>;  // with their starts
  const Parts latin = {{U"Anne", 0}, {U"-", 24}, {U"Marie", 30}};
  const Parts hebrew = {{U"השמ", 24}, {U"-", 18}, {U"ןהכ", 0}};
  const Parts hindi = {{U"कु", 0}, {U"मा", 6}, {U"र", 18}};
  // Each part is drawn three times before the next one, so in drawing order Anne is followed by
  // Anne and not by the hyphen. A match over several parts takes all copies: 10 letters three
  // times are 30 characters. Anne alone lies within one part, so its copies are three matches of
  // 4, which makes 12. With an offset of 2 the copies are too far apart to be shadows, and the
  // whole name is not found.
  const struct {
    std::string_view text;
    const Parts& parts;
    double offset;
    size_t matches;
    size_t characters;
  } cases[] = {{"Anne-Marie", latin, 1, 1, 30}, {"ne-Ma", latin, 1, 1, 15},
               {"Anne", latin, 1, 3, 12},       {"Anne-Marie", latin, 2, 0, 0},
               {"משה-כהן", hebrew, 1, 1, 21},   {"कुमार", hindi, 1, 1, 15}};
  for (const auto& c : cases) {
    std::vector<PositionedChar> characters;
    for (const auto& [part, start] : c.parts) {
      for (const double offset : {0.0, c.offset, 2 * c.offset}) {
        double x = start + offset;
        for (const char32_t letter : part) {
          const double width = letter == U'ु' ? 0 : 6;  // stands under its letter
          characters.push_back({.box = {x, -offset, x + width, 10 - offset},
                                .ch = letter,
                                .glyph = static_cast<uint32_t>(characters.size())});
          x += width;
        }
      }
    }
    const auto matcher = search_redact::build_matcher(c.text, true, false).value();
    const auto found = matcher.find_among(characters);
    EXPECT_EQ(std::ranges::count(found, false, &Match::is_further_part), c.matches) << c.text;
    size_t found_characters = 0;
    // Adds up the further parts too, since shadows that were missed would otherwise stay on the
    // page.
    for (const Match& match : found) found_characters += match.end - match.start;
    EXPECT_EQ(found_characters, c.characters) << c.text;
  }
  // The letters of one glyph share a place.
  std::vector<PositionedChar> name;
  for (const char32_t letter : std::u32string_view(U"Anna"))
    name.push_back({.box = {0, 0, 24, 10}, .ch = letter});
  // These letters share one box and one glyph. If a letter in the same place were always a shadow
  // of the one before, the second n would drop out and the name would read Ana.
  const auto matcher = search_redact::build_matcher("Ana", true, false).value();
  EXPECT_TRUE(matcher.find_among(name).empty());
}

TEST(TextMatcher, PassesTheGapBesideLatinLetters) {
  // A justified line can have the second one. The widest is that of a table.
  const std::tuple<double, std::string_view, size_t> cases[] = {{2.5, "2018年度", 1},
                                                                {8.4, "2018年度", 1},
                                                                {8.4, "2018 年度", 1},
                                                                {12, "2018年度", 0},
                                                                {12, "2018 年度", 1}};
  // The digits end at 24. Up to a gap of 8.4 the phrase is found without a blank, and at 8.4 with
  // one too, since the page does not tell which was meant. At 12, as wide as two of these digits,
  // there is a blank for certain.
  for (const auto& [gap, text, matches] : cases) {
    std::vector<PositionedChar> page;
    draw(U"2018", 0, 0, page);
    draw(U"年度", 24 + gap, 0, page);
    // This is the 年. As the first character of its call it was marked as the start of a line, and
    // it has to stand in the line of the digits, after a gap.
    page[4].separation = Separation::Gap;
    const auto matcher = search_redact::build_matcher(text, true, false).value();
    EXPECT_EQ(matcher.find_among(page).size(), matches) << gap << " " << text;
  }
}

TEST(TextMatcher, FindsABlankInTheCellOfAWideSign) {
  // Its ink is on the left, and some producers draw a blank all the same.
  for (const std::u32string_view line : {U"電話：03番", U"電話： 03番"}) {
    std::vector<PositionedChar> page;
    draw(line, 0, 0, page);
    for (const std::string_view text : {"話: 03", "話:03"}) {
      const auto matcher = search_redact::build_matcher(text, true, false).value();
      // The match runs from 話 at 1 up to the 番 that ends the line. That is 1 to 5 where the sign
      // stands alone, and 1 to 6 where a blank is drawn after it, so this blank goes too, whether
      // or not one was typed.
      EXPECT_EQ(matcher.find_among(page), (std::vector<Match>{{1, line.size() - 1}})) << text;
    }
  }
}

TEST(TextMatcher, FollowsAJapaneseNameOverALineEnd) {
  const PositionedChar characters[] = {
      {.box = {90, 90, 100, 100}, .ch = U'東', .glyph = 0, .separation = Separation::NewLine},
      {.box = {0, 75, 10, 85}, .ch = U'京', .glyph = 1, .separation = Separation::NewLine}};
  const auto matcher = search_redact::build_matcher("東京", true, false).value();
  // The 東 ends one line at 100, and the 京 starts the next one at 0. Between such letters a line
  // end is no blank, so the name goes on without one.
  EXPECT_EQ(matcher.find_among(characters).size(), 1u);
}

TEST(TextMatcher, FollowsAJapaneseNamePastItsReading) {
  PositionedChar characters[] = {
      {.box = {0, 0, 10, 10}, .ch = U'山', .glyph = 0},
      {.box = {0, 10, 5, 15}, .ch = U'や', .glyph = 1, .separation = Separation::NewLine},
      {.box = {5, 10, 10, 15}, .ch = U'ま', .glyph = 2},
      {.box = {10, 0, 20, 10}, .ch = U'田', .glyph = 3, .separation = Separation::NewLine}};
  const auto matcher = search_redact::build_matcher("山田", true, false).value();
  // The reading is drawn between the two letters of the name, above the first and at half the
  // size. The match still runs over all four glyphs, as the reading would give away the first
  // letter if it stayed.
  EXPECT_EQ(matcher.find_among(characters), (std::vector<Match>{{0, 4}}));
  // From 50 on, the 田 no longer starts where the 山 ended, so nothing joins the two across the
  // reading.
  characters[3].box = {50, 0, 60, 10};
  EXPECT_TRUE(matcher.find_among(characters).empty());
}

TEST(TextMatcher, PaysForItsWork) {
  // There is no match here at all, so just looking through the 10 000 characters has to use up a
  // limit of the same number.
  const std::vector<PositionedChar> blanks(10'000, {.ch = ' '});
  const auto matcher = search_redact::build_matcher("a", true, false).value();
  const support::WorkLimit limit(10'000);
  EXPECT_THROW(matcher.find_among(blanks), support::WorkLimitExceeded);
}

TEST(SearchAndRedact, FollowsItsOptions) {
  const std::string file = fixtures::text_page(
      "BT /F1 10 Tf 20 TL 0 99 Td (ID 123) ' (id 45) ' [(6) -500 (7)] TJ (fin) ' ET");
  // A list that names page 1 twice counts its one match twice. An empty list means no page, while
  // no list means all. Without use_regex a pattern is plain text, so \d+ finds nothing, and with
  // it the empty matches of z* do not count. The ligature ﬁ finds the two letters that it stands
  // for.
  const struct {
    std::string_view text;
    RedactSearchOptions options;
    size_t matches;
  } cases[] = {
      {"id", {}, 1},
      {"id", {.case_sensitive = false}, 2},
      {"id", {.pages = {{1, 1}}}, 2},
      {"id", {.pages = std::vector<uint64_t>()}, 0},
      {"\\d+", {}, 0},
      {"\\d+", {.use_regex = true}, 2},
      {"z*", {.use_regex = true}, 0},
      {"\uFB01n", {}, 1},
  };
  for (const auto& c : cases) {
    Document document = load(file);
    EXPECT_EQ(search(document, c.text, c.options).value().matches_found, c.matches) << c.text;
    // Without a match the objects have to be just as they were loaded, and with one they have to
    // differ. So a search in vain does not clean anything either.
    EXPECT_EQ(document.objects() == load(file).objects(), c.matches == 0) << c.text;
  }

  Document document = load(file);
  EXPECT_THAT(search(document, "(", {.use_regex = true}).error().message(),
              testing::StartsWith("invalid pattern: "));
  // Both the page and the pattern are wrong here, and the page is reported. Page numbers start at
  // 1, so 0 is out of range.
  EXPECT_EQ(search(document, "(", {.pages = {{0}}, .use_regex = true}).error().kind(),
            RedactError::PageOutOfRange);
}

TEST(SearchAndRedact, LeavesOneMoveForEachRunAndOnlyForKeptText) {
  // In Helvetica "i" is 222 units wide and "m" 833.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"(i) Tj [-1] TJ (m) Tj (x) Tj (i) Tj (m) Tj", "[-1056.0(x)] TJ"},
      {"(xi) Tj (mx) Tj", "(x) Tj\n[-1055.0(x)] TJ"},
      {"[(x) -3 (im) 4 (x)] TJ", "[(x) -1054.0(x)] TJ"},
      {"5 1 (xim) \" (x) Tj", "5.0 Tw\n1.0 Tc\nT*\n(x) Tj\n[-1255.0(x)] TJ"},
      {"7 1 Td (i) Tj 2 0 Td (m) Tj 8 0 Td (x) Tj 0 -9 Td (x) Tj",
       "1.0 0.0 0.0 1.0 17.0 1.0 Tm\n(x) Tj\n0 -9 Td\n(x) Tj"},
      {"ET q 2 0 0 2 0 9 cm BT (i) Tj ET Q q 2 0 0 2 5 9 cm /P BMC BT (m) Tj ET EMC Q BT (x) Tj",
       "ET\n/P BMC\nEMC\nBT\n(x) Tj"},
      // No number moves a vertical pen sideways.
      {"(i) Tj 5 0 Td (m) ' /Down 9 Tf (xx) Tj",
       "1.0 0.0 0.0 1.0 5.0 0.0 Tm\nT*\n[-833.0] TJ\n/Down 9 Tf\n(xx) Tj"},
  };
  for (const auto& [shown, kept] : cases) {
    fixtures::PdfBuilder pdf;
    pdf.add_page("BT /F1 10 Tf " + std::string(shown) + " ET",
                 "/Font << /F1 << /Subtype /Type1 /BaseFont /Helvetica >> /Down"
                 " << /Subtype /Type0 /BaseFont /X /Encoding /Identity-V /DescendantFonts"
                 " [<< /Subtype /CIDFontType2 /BaseFont /X >>] >> >>");
    Document document = load(pdf.build());
    // Only the first case shows the word twice.
    EXPECT_EQ(search(document, "im").value().matches_found, 1 + (shown == cases[0].first));
    // Compares everything from the font up to ET in one piece, so that a move left over anywhere
    // in between shows up.
    EXPECT_THAT(first_page(document), HasSubstr("\n/F1 10 Tf\n" + std::string(kept) + "\nET\n"));
  }
}

TEST(SearchAndRedact, CleansASharedStreamForAllThatRunIt) {
  fixtures::PdfBuilder pdf;
  // The first "ret" is part of a match only after the "sec" of the outer form, and the last one
  // after that in its own string. A look at this stream alone would find just the second. Both
  // have to go from the one stream, which leaves "( or )".
  const int inner = pdf.add_stream("/Subtype /Form", "BT (ret or secret) Tj ET");
  const std::string names = "/XObject << /Inner " + ref(inner) + " >>";
  const int outer =
      pdf.add_stream("/Subtype /Form /Resources << " + names + " >>", "BT (sec) Tj ET /Inner Do");
  pdf.add_page("", "/XObject << /Outer " + ref(outer) + " >>");
  Document document = load(pdf.build());

  EXPECT_TRUE(search(document, "secret"));
  const Lookup form = document.lookup(document.page_ids()[0])["Resources"]["XObject"]["Outer"];
  EXPECT_THAT(plain_text(*form["Resources"]["XObject"]["Inner"].stream()),
              AllOf(HasSubstr("( or )"), Not(HasSubstr("ret"))));
}

TEST(SearchAndRedact, CleansWhatIsNotShownEvenWithoutAnArea) {
  fixtures::PdfBuilder pdf;
  // The number that the next object will get, so that the form can name itself in its own
  // resources. The page names the form too but draws nothing, so its text is never shown.
  const std::string names = "/XObject << /Self " + ref(pdf.next_number()) + " >>";
  pdf.add_stream("/Subtype /Form /Resources << " + names + " >>",
                 "/Self Do BT (secret) Tj ET BT (other) Tj ET");
  pdf.add_page("", names);
  pdf.trailer_entries = "/Info " + ref(pdf.add("<< >>"));
  Document document = load(pdf.build());

  // The form runs itself, so the walk through it has to end on its own, and the one text that goes
  // is counted once.
  EXPECT_EQ(search(document, "secret").value().text_ops_removed, 1U);
  const Lookup form = document.lookup(document.page_ids()[0])["Resources"]["XObject"]["Self"];
  EXPECT_THAT(plain_text(*form.stream()), AllOf(HasSubstr("other"), Not(HasSubstr("secret"))));
  // The form still leads back to itself, so its content was changed in place and not in a copy
  // that it no longer names.
  EXPECT_EQ(form["Resources"]["XObject"]["Self"].id(), form.id());
  // Nothing was found on the page itself, so there is no area, and the document keeps its
  // information dictionary. The next test has a match on the page and loses it.
  EXPECT_TRUE(document.trailer.has("Info"));
}

TEST(SearchAndRedact, PaintsNothingWhereAMatchIsClippedAway) {
  fixtures::PdfBuilder pdf;
  // The clip is a square from 300 to 309, and the text starts at the origin, so nothing of the
  // word can be seen. It is still text of the page and is removed, but there is no place to paint
  // a box on.
  pdf.add_page("q 300 300 9 9 re W n BT (secret) Tj ET Q BT (other) Tj ET");
  pdf.trailer_entries = "/Info " + ref(pdf.add("<< >>"));
  Document document = load(pdf.build());
  const auto report = search(document, "secret").value();
  EXPECT_EQ(report.matches_found, 1U);
  EXPECT_TRUE(report.areas.empty());
  EXPECT_THAT(first_page(document), AllOf(HasSubstr("other"), Not(HasSubstr("secret"))));
  EXPECT_FALSE(document.trailer.has("Info"));
}

TEST(SearchAndRedact, RefusesATreeThatHidesAPage) {
  fixtures::PdfBuilder pdf;
  pdf.add_page("BT (other) Tj ET");
  const ObjectId page{static_cast<uint32_t>(pdf.add_page("BT (secret) Tj ET"))};
  const Document sound = load(pdf.build());
  const ObjectId root = *sound.lookup_catalog()["Pages"].id();
  // The second page holds the word, and each damage takes it out of the usual walk: it claims to
  // be an inner node or something unknown, it stands in Kids as a dictionary without an
  // identifier, or Kids is gone. A search through just the pages that can be reached would report
  // no match while the text stays in the file, so it has to fail.
  const std::tuple<ObjectId, std::string_view, Object> damages[] = {
      {page, "Type", "Pages"},
      {page, "Type", "Leaf"},
      {root, "Kids", Array{sound.page_ids()[0], sound.objects().at(page)}},
      {root, "Kids", Null()},
  };
  for (const auto& [id, key, value] : damages) {
    Document document = sound;
    document.get_dictionary_mut(id).value()->set(key, value);
    const auto report = search(document, "secret");
    ASSERT_FALSE(report) << key;
    EXPECT_THAT(report.error().message(), HasSubstr("page tree"));
  }
}

// Tells whether a search goes past 50 million units of work. Callers ask this of two files that
// are built alike, one of which has the costly structure, so that the answer depends on the
// structure and not on the size.
bool takes_much_work(std::string_view file) {
  Document document = load(file);
  const support::WorkLimit limit(50'000'000);
  try {
    EXPECT_TRUE(search(document, "secret"));
    return false;
  } catch (const support::WorkLimitExceeded&) {
    return true;
  }
}

TEST(SearchAndRedact, CountsTheWorkOnSharedStructure) {
  constexpr int kElements = 2000;
  for (const bool is_shared : {false, true}) {
    fixtures::PdfBuilder pdf;
    pdf.add_page("/P << /MCID 0 >> BDC BT (secret) Tj ET EMC");
    // The array is added after the 2000 elements, so its number can be worked out ahead. In the
    // shared file each element has this array as its kids, so it holds its own parents, and 2000
    // elements with 2000 kids make 4 million steps for a single round.
    const std::string kids = ref(pdf.next_number() + kElements);
    std::string elements;
    for (int i = 0; i < kElements; ++i) {
      elements += ref(pdf.add("<< /K " + (is_shared ? kids : "0") + " >>")) + " ";
    }
    pdf.add("[" + elements + "]");
    pdf.catalog_entries = "/StructTreeRoot << /K " + kids + " >>";
    EXPECT_EQ(takes_much_work(pdf.build()), is_shared);
  }
}

TEST(SearchAndRedact, CountsTheWorkOnActionsThatLinksShare) {
  constexpr int kCount = 1000;
  for (const bool is_shared : {false, true}) {
    fixtures::PdfBuilder pdf;
    const int first = pdf.next_number();
    std::string links;
    for (int i = 0; i < kCount; ++i) {
      pdf.add("<< /Next " + ref(pdf.next_number() + 1) + " >>");
      // The actions form one chain through Next. From the first one a link leads through all 1000,
      // which makes a million steps for 1000 links. In the other file the links start at the last
      // action, so the same chain costs next to nothing.
      links += "<< /Subtype /Link /A " + ref(is_shared ? first : first + kCount - 1) + " >> ";
    }
    pdf.add_page("BT (secret) Tj ET", "", "/Annots [" + links + "]");
    EXPECT_EQ(takes_much_work(pdf.build()), is_shared);
  }
}

TEST(SearchAndRedact, CountsTheWorkOnLettersInOnePlace) {
  for (const bool is_one_place : {false, true}) {
    std::string content;
    for (int i = 0; i < 3000; ++i) {
      const std::string x = std::to_string(i);
      // Each letter has a clip of its own, from i to i + 4000, so that no two are the same. All of
      // them hold the place at 3000, where the costly file draws its 3000 letters on one another.
      // In the other one letter i stands at i, with few neighbours.
      content += "q " + x + " 0 4000 400 re W n BT /F1 10 Tf " + (is_one_place ? "3000" : x) +
                 " 399 Td (a) Tj ET Q ";
    }
    EXPECT_EQ(takes_much_work(fixtures::text_page(content)), is_one_place);
  }
}

// Each letter that stays would be held against every box.
TEST(SearchAndRedact, SparesItsWorkInAHeapOfMatches) {
  std::string content = "BT /F1 10 Tf 50 50 Td ";
  // 0 0 Td goes back to the start of the line, so all 9000 texts lie on one another. Each keeps
  // its x, and 9000 letters against 9000 boxes would be 81 million pairs.
  for (int i = 0; i < 9000; ++i) content += "(secret x) Tj 0 0 Td ";
  Document document = load(fixtures::text_page(content + "ET"));
  const support::WorkLimit limit(1'000'000'000);
  EXPECT_EQ(search(document, "secret").value().matches_found, 9000U);
}

// Each vowel point would be held against every letter.
TEST(SearchAndRedact, SparesItsWorkInAHeapOfVowelPoints) {
  std::string content;
  for (int i = 0; i < 9000; ++i) content += "(A) Tj 0 0 Td (K) Tj 0 0 Td ";
  // The letters and the vowel points share one place, 9000 of each. The single ב stands 50 lower,
  // clear of the heap, and is the one match.
  Document document = load(hebrew_page(content + "0 -50 Td (B) Tj"));
  const support::WorkLimit limit(300'000'000);
  EXPECT_EQ(search(document, "ב").value().matches_found, 1U);
}

TEST(SearchAndRedact, LooksForAnyNumberOfTermsInTheDescriptions) {
  constexpr int kTerms = 600;
  fixtures::PdfBuilder pdf;
  // In a small document the calls themselves sweep now and then.
  for (int i = 0; i < 20 * kTerms; ++i) pdf.add("0");
  std::string shown;
  for (int i = 0; i < kTerms; ++i) shown += "(<" + std::to_string(i) + ">) ' ";
  pdf.add_page("BT /F1 9 Tf 10 TL " + shown + "ET");
  pdf.catalog_entries =
      "/StructTreeRoot << /K << /S /Figure /Alt (<7>) /T (" + std::string(20'000, 'a') + ") >> >>";
  Document document = load(pdf.build());
  const auto pages = std::make_shared<const pdf_manip::PageTree>(document);
  const tavorine_forms::FieldIndex fields(document);
  ReplacedMaps maps;
  Remainder left;
  // Passing `left` puts off the search through the rest of the document. Each call adds its term
  // there, and one sweep has to look for all of them.
  for (int i = 0; i < kTerms; ++i) {
    const std::string term = "<" + std::to_string(i) + ">";
    EXPECT_TRUE(search_redact::search_and_redact(document, term, {}, maps, pages, fields, &left));
  }
  // Stands after the calls, so that it measures the sweep alone. Reading the long title anew for
  // each of the 600 terms would be 12 million characters.
  const support::WorkLimit limit(200'000'000);
  sweep(document, left);
  const Lookup figure = document.lookup_catalog()["StructTreeRoot"]["K"];
  // The description holds the seventh-numbered term <7> and goes. The title holds none of them and
  // stays, so the sweep does not simply drop all descriptions.
  EXPECT_FALSE(figure["Alt"].string());
  EXPECT_TRUE(figure["T"].string());
}

TEST(SearchAndRedact, LooksThroughSharedListsOnce) {
  constexpr int kCount = 2000;
  fixtures::PdfBuilder pdf;
  std::string sequences;
  std::string texts;
  std::string attributes;
  std::string links;
  // Each list gets 2000 entries and is then named 2000 times: the texts by the marked sequences,
  // the links by the pages, and the attributes by the structure elements. Going through a list
  // again for each use would be 4 million steps for each of the three.
  for (int i = 0; i < kCount; ++i) {
    sequences += "/P /List BDC EMC ";
    texts += "/Text" + std::to_string(i) + " (a) ";
    attributes += "<< >> ";
    links += "<< /Subtype /Link >> ";
  }
  const std::string annotations = "/Annots " + ref(pdf.add("[" + links + "]"));
  const int page = pdf.add_page(sequences + "/P << /MCID 0 >> BDC BT (secret) Tj ET EMC",
                                "/Properties << /List << " + texts + " >> >>", annotations);
  const std::string element =
      "/K 0 /Pg " + ref(page) + " /A " + ref(pdf.add("[" + attributes + "]"));
  std::string elements;
  for (int i = 0; i < kCount; ++i) {
    pdf.add_page("", "", annotations);
    elements += ref(pdf.add("<< " + element + " >>")) + " ";
  }
  pdf.add("<< /Type /Annot /Subtype /Text >>");
  pdf.catalog_entries = "/StructTreeRoot << /K [" + elements + "] >>";
  Document document = load(pdf.build());
  const support::WorkLimit limit(50'000'000);
  EXPECT_TRUE(search(document, "secret", {.pages = {{1}}}));
}

TEST(AreaIndex, CountsTheWorkOnAreasThatCross) {
  for (const double length : {1.0, 5000.0}) {
    std::vector<geometry::Rect> areas;
    for (int i = 0; i < 1000; ++i) {
      const double x = 2 * i;
      // 577 has no factor in common with 1000, so each y comes up once, but in a scattered order.
      // The strips start at even numbers and are 1 wide. With a length of 5000 those that lie and
      // those that stand cross in great numbers, and with 1 they are small squares.
      const double y = 2 * (i * 577 % 1000);
      areas.push_back({x, y, x + length, y + 1});
      areas.push_back({y, x, y + 1, x + length});
    }
    const AreaIndex index(areas);
    const support::WorkLimit limit(1'000'000);
    const auto ask = [&] {
      // Between 1001 and 1002 there is never a strip in either direction, so the answer is no,
      // however many strips pass close by.
      for (int i = 0; i < 1000; ++i) EXPECT_FALSE(index.contains({1001.5, 1001.5}));
    };
    if (length > 1) {
      EXPECT_THROW(ask(), support::WorkLimitExceeded);
    } else {
      ask();
    }
  }
}

TEST(Redactor, PaintsALabelledBoxAndDropsThumbnails) {
  fixtures::PdfBuilder pdf;
  // The text object and the marked sequence are left open. They have to be closed before the box
  // is painted, or the box would belong to the layer and vanish with it when the layer is hidden.
  pdf.add_page("/OC /Layer BDC BT 50 50 Td /F 9 Tf (under) Tj 0 50 Td (above) Tj");
  const int other = pdf.add_page("", "", "/Thumb " + ref(pdf.add_stream("", "small")));
  Document document = load(pdf.build());

  EXPECT_EQ(cover(document, {}).error().kind(), RedactError::NoAreas);
  EXPECT_EQ(cover(document, {{.page = 3}}).error().kind(), RedactError::PageOutOfRange);
  // The corners are given the wrong way round and still mean 40 to 60 across and 40 to 70 up. That
  // takes in the text that starts at 50 50, but not the one at 50 100. The label starts 2 inside
  // the lower left corner, at 42 42.
  const auto outcome = cover(document, {{1, {60, 70, 40, 40}, {1, 0, 0}, "X"}}).value();
  EXPECT_EQ(outcome.text_ops_removed, 1U);
  EXPECT_THAT(first_page(document),
              AllOf(HasSubstr("(above) Tj\n\nET\nEMC\nQ\n"), Not(HasSubstr("under")),
                    HasSubstr("/Helvetica 12.0 Tf\n42.0 42.0 Td\n(X) Tj")));
  EXPECT_TRUE(document.lookup(document.page_ids()[0])["Resources"]["Font"]["Helvetica"]);
  // No area lies on this page, and its thumbnail goes all the same.
  EXPECT_FALSE(document.lookup(ObjectId{static_cast<uint32_t>(other)})["Thumb"]);
}

TEST(SearchAndRedact, ChangesAllOrNothing) {
  fixtures::PdfBuilder pdf;
  // The map gives the code of an A the text B, so a search for B finds glyphs that the content
  // spells with an A. This is the one map that gets replaced, which the size of `maps` shows
  // further down.
  const int map = pdf.add_stream(
      "", "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <41> <0042> endbfchar");
  const int image = pdf.add_stream("/Subtype /Image /Width 1 /Height 1", "RGB");
  pdf.add_page("/Im Do BT /F 10 Tf (ABA) Tj ET",
               "/XObject << /Im " + ref(image) +
                   " >> /Font << /F << /Subtype /Type1 /BaseFont /Courier /ToUnicode " + ref(map) +
                   " >> >>",
               "/Annots [<< /Subtype /Link /A << /URI (B) >> >>]");
  pdf.catalog_entries = "/Outlines << /First << /Title (B) /A << /URI (B) >> >> >>";
  for (const auto kind :
       {fixtures::Interruption::WorkLimit, fixtures::Interruption::FailedAllocation}) {
    std::string results[2];
    // Does the same work in one call or in two, a search that leaves the rest to `left` and a
    // sweep after it. Either part can be interrupted.
    for (const bool sweeps_later : {false, true}) {
      Document document = load(pdf.build());
      const auto pages = std::make_shared<const pdf_manip::PageTree>(document);
      const tavorine_forms::FieldIndex fields(document);
      ReplacedMaps maps;
      Remainder left;
      const auto redact = [&] {
        const auto report = search_redact::search_and_redact(document, "B", {}, maps, pages, fields,
                                                             sweeps_later ? &left : nullptr);
        ASSERT_TRUE(report && report->matches_found > 0);
      };
      // The bytes of the saved file, the number of replaced maps and the flag of the remainder are
      // what a call can alter here. An interrupted one must leave all three as they were.
      const auto state = [&] {
        return saved(document) + std::to_string(maps.size()) + std::to_string(left.is_empty);
      };
      interrupt(kind, redact, state);
      EXPECT_EQ(maps.size(), 1);
      EXPECT_EQ(left.is_empty, !sweeps_later);
      interrupt(
          kind, [&] { sweep(document, left); }, state);
      results[sweeps_later] = state();
    }
    // Sweeping later has to give the same file, the same number of maps and the same flag as
    // sweeping at once.
    EXPECT_EQ(results[0], results[1]);
  }
}

}  // namespace
}  // namespace pdf_redact
