/*
 * Checks what a text search finds on small pages that are written as PDF content streams. A case
 * builds a document, starts an edit session on it and compares the number, text, box or reason of
 * the matches with what a reader of the page would expect. Right-to-left words are given as codes
 * in the order in which they are drawn, so the codes often run against the expected text. Some
 * cases stage a replacement to see that a match can be used, and several of the last ones run
 * under a limit on work.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include "base/support/binary_text.h"
#include "base/support/utf.h"
#include "base/support/work.h"
#include "edit/pdf-manip/testing/documents.h"
#include "edit/pdf-manip/text_edit/session.h"

namespace pdf_manip::text_edit {
namespace {

using tavorine_morsane::load;

// Each call has a session of its own, which ends on return. Tests that stage an edit or expect an
// error use the session directly, since the result is unwrapped here at once.
std::vector<TextMatch> find(Document document, const TextQuery& query) {
  return begin_text_edit(document)->find_text(query).value();
}

// Letters that a page places one by one have to read as words. The count shows whether a gap was
// taken for nothing, for a blank or for the space between two cells, and the cases with 0 keep the
// search from joining too much.
TEST(FindText, JoinsWhatAReaderTakesForOneLine) {
  // A number in TJ moves the next letter to the left by thousandths of the font size. At 10
  // points, -140 thus opens a gap of 1.4 points, which still joins "one", and -160 one of 1.6
  // points, which parts "to be". Tc adds its points after every letter, so that the same gap can
  // be mere spacing there.
  const std::tuple<std::string, std::string, size_t> cases[] = {
      {"[(o) -140 (n) 90 (e)] TJ", "one", 1},
      {"[(to) -160 (be)] TJ", "to be", 1},
      {"[(to) -160 (be)] TJ", "tobe", 0},
      {"[(to) -160 (be)] TJ", " ", 0},
      {"[(to ) -900 (be)] TJ", "to be", 1},
      {"(o) Tj ET BT 6 0 Td (n) Tj 1 0 0 1 12 0 Tm (e) Tj", "one", 1},
      {"3 Tc (spaced) Tj", "spaced", 1},
      {"3 Tc (1,234) Tj", "1,234", 1},
      {"3 Tc (1) Tj 9 0 Td (,) Tj (234) Tj", "1,234", 1},
      {"3 Tc (1) Tj 9 0 Td (,) Tj (234) Tj", "1 , 234", 1},
      // Digits that stand close together show that the spacing is a blank.
      {"(1) Tj 3 Tc (2) Tj (-) Tj 0 Tc (15) Tj", "12-15", 0},
      {"3 Tc (3) Tj (-) Tj 0 Tc (15) Tj", "3-15", 0},
      {"3 Tc (3) Tj (-) Tj (x) Tj", "3-x", 0},
      {"3 Tc (1) Tj 12 0 Td (-) Tj (2) Tj", "1-2", 0},
      {"3 Tc (spac) Tj (e) Tj 0 Tc (d) Tj", "spaced", 1},
      {"-9 Tc [(R) -910 (A) -910 (N)] TJ", "RAN", 1},
      {"[(t) -200 (o) -200 ( ) -200 (b) -200 (e) -310 (a) -200 (t)] TJ", "to be at", 1},
      {"[(t) -200 (o) ( ) -200 (b) -200 (e)] TJ", "be", 0},
      {"[(#) -300 ( ) -300 (1) -300 (2)] TJ", "# 12", 1},
      {"[(5) -300 (0) -300 ( ) -300 (%)] TJ", "50 %", 1},
      {"[(w) -200 (o) -200 (r) -200 (d)] TJ", "word", 1},
      {"[(w) -300 (o) -300 (r) -300 (d)] TJ", "word", 0},  // may be four cells
      {"[(r) -200 (e) 600 (\\2) -200 (e) 600 (\\2) -200 (l)] TJ", "réél", 1},
      {"[(6) -1200 (9 ) -1200 (4) -1200 (3)] TJ", "43", 0},
      {"[(b) -200 (e) -2500 ( ) -200 (a) -200 (t)] TJ", "be", 1},
      {"[(a) -200 (t) -200 ( ) -90] TJ 2 Tc (b) Tj 0 Tc [(e) -200 ( ) -200 (o) -200 (n)] TJ", "on",
       1},
      {"[(a) -200 (t) -200 ( ) -200] TJ 2 Tc (be) Tj", "at", 1},
      {"/F1 10 Tf [(t) -300 (o) -300 ( ) -400 (b) -300 (e)] TJ", "be", 1},
      {"[(b) -200 (e) -9000 ( ) -200 (a) -200 (t)] TJ", "at", 1},
      {"[(5 ) -1200 (A) -200 (B) -200 (C) -200 (D)] TJ", "AB", 0},
      {"[(4) -944 (7) -1222 ( ) -944 (2) -944 (9) -944 (5)] TJ", "29", 0},
      {"[(b) -400 (e) 800 (\\2) -600 ( ) -400 (a) -400 (t)] TJ", "at", 1},
      {"[(x) -278 (=) -278 (y ) -200 (if ) -200 (x) -278 (>) -278 (0)] TJ", "x=y", 0},
      {"(6) Tj ET BT 9 0 Td (9 ) Tj ET BT 25 0 Td (4) Tj ET BT 34 0 Td (3) Tj", "43", 0},
      {"1 0 0 1 9 9 Tm 0 9 Td (6) Tj 1 0 0 1 9 9 Tm 9 9 Td (9 ) Tj 1 0 0 1 9 9 Tm 25 9 Td (4) Tj "
       "1 0 0 1 9 9 Tm 34 9 Td (3) Tj",
       "43", 0},
      {"[(on) 600 ( ) (e)] TJ", "one", 1},
      {"[(on) ( ) 600] TJ (e) Tj", "one", 1},
      {"(on) Tj ( ) Tj 12 0 Td (e) Tj", "one", 1},
      {"(on) Tj ( ) Tj 12 0 Td (e) Tj", "on e", 1},
      {"(on) Tj ( ) Tj 13 0 Td (e) Tj", "one", 0},
      {"[(on) 50 ( ) 600 (e)] TJ", "one", 1},
      {"[(on) -50 ( ) 600 (e)] TJ", "one", 0},
      {"(o) Tj ( ) Tj 6 0 Td (n a) Tj ( ) Tj 18 0 Td (mat) Tj", "on a mat", 1},
      {"(on) Tj 7.5 0 Td [( ) 150 (e)] TJ", "one", 1},
      {"-0.2 Tc [(to) -160 (be)] TJ", "to be", 1},
      // Two bytes for each letter, which the font reads one by one.
      {"/F1 10 Tf <0074006F002000620065> Tj", "to be", 1},
      {"/F1 10 Tf 3 Tc <0074006F002000620065> Tj", "to be", 1},
      {"/F1 10 Tf [(to) -250 <00620065>] TJ", "to be", 1},
      {"5 Tc [(t) 500 (o) 200 (b) 500 (e)] TJ", "to be", 1},
      {"(t) Tj 3 Tc (ob) Tj 0 Tc [300 (e)] TJ", "to be", 1},
      {"(to) Tj 12 -10 Td (be) Tj", "tobe", 0},
      {"(to) Tj 12 -10 Td (be) Tj", "to be", 1},
      {"(north-) Tj 0 -10 Td (way) Tj", "northway", 1},
      {"(12-) Tj 0 -10 Td (15) Tj", "12-15", 1},
      {"(12-) Tj 0 -10 Td (15) Tj", "1215", 0},
      {"(bog-) Tj 0 -10 Td (l\\361re) Tj", "boglære", 1},
      {"(T) Tj ET BT 5 -2.2 Td (E) Tj ET BT 10 0 Td (X) Tj", "TEX", 1},
      {"(to  be) Tj", "to\u00A0be", 1},
      {"(aaaaa) Tj", "aa", 2},
      {"(\\1ne) Tj", "fine", 1},
      {"(fine) Tj", "ﬁne", 1},
      {"/Span << /ActualText (a) >> BDC ( a ) Tj EMC", "a", 1},
      // Beside an Arabic letter a range is turned, but not beside a Hebrew one.
      {"(1-2 ) Tj /Span << /ActualText <FEFF0627> >> BDC (a) Tj EMC", "2-1", 1},
      {"(1-2 ) Tj /Span << /ActualText <FEFF05D0> >> BDC (a) Tj EMC", "2-1", 0},
      {"(1 2 ) Tj /Span << /ActualText <FEFF05D0> >> BDC (a) Tj EMC", "2 1", 1}};
  for (const auto& [content, text, count] : cases) {
    // Matches do not overlap: "aa" counts 2 in "aaaaa", where each place that starts with it would
    // give 4.
    EXPECT_EQ(find(page_showing("BT /C 10 Tf " + content + " ET"), {text}).size(), count)
        << content;
  }
}

// The same two words are drawn in four ways: letters from the left or from the right, and words in
// either order. The search has to go by where the letters stand, not by when they are drawn.
TEST(FindText, ReadsWordsAndLettersDrawnFromEitherSide) {
  // A glyph of /H is ten points wide here, so a Tc of -20 makes each step 10 - 20 = -10 points.
  // The seven glyphs that start at 60 therefore run leftwards, and the last one stands at 0.
  for (const char* const content :
       {"<05D505D405D3 0020 05D205D105D0> Tj", "60 0 Td -20 Tc <05D005D105D2 0020 05D305D405D5> Tj",
        "35 0 Td <05D205D105D0> Tj -35 0 Td <05D505D405D3> Tj",
        "20 0 Td -20 Tc <05D305D405D5> Tj 35 0 Td <05D005D105D2> Tj"}) {
    Document document = page_showing("BT /H 10 Tf " + std::string(content) + " ET");
    TextEditSession session = begin_text_edit(document).value();
    const auto matches = session.find_text({"אבג דהו"}).value();
    ASSERT_EQ(matches.size(), 1) << content;
    EXPECT_EQ(matches[0].text, "אבג דהו") << content;
    EXPECT_TRUE(matches[0].editable()) << content;
    // The words in the other order must not match, although some of the streams draw them that
    // way.
    EXPECT_TRUE(session.find_text({"דהו אבג"})->empty()) << content;
    // The start of the first word and the end of the last.
    EXPECT_TRUE(session.find_text({"אב הו"})->empty()) << content;
    // The replacement proves that the match names the right glyphs. The commit uses the session
    // up, so the searches after it start from the changed document.
    ASSERT_TRUE(session.stage_replace(matches[0].id, "גד", {}));
    ASSERT_TRUE(std::move(session).commit()) << content;
    EXPECT_EQ(find(document, {"גד"}).size(), 1) << content;
    EXPECT_TRUE(find(document, {"ה"}).empty()) << content;
  }

  // The line "אב אב ב", where the first word and the start of the second look like a match.
  Document document = page_showing(
      "BT /H 10 Tf 40 0 Td <05D105D0> Tj -25 0 Td <05D105D0> Tj -15 0 Td <05D1> Tj ET");
  // The words cover 40 to 60, 15 to 35 and 0 to 10. The right edge of the match has to be 35, as a
  // match that began with the first word would end at 60.
  const auto matches = begin_text_edit(document)->find_text({"אב ב"}).value();
  ASSERT_EQ(matches.size(), 1);
  EXPECT_EQ(matches[0].bbox.x1, 35);
}

// Two letters are enough to show a wrong direction, since both orders look like words to the
// search. Turned, mirrored and invisible text is included because its direction on the page
// differs from that of its own coordinates.
TEST(FindText, FindsNoWordThatThePageSpellsBackwards) {
  // What the page shows, in each case, and what the same letters spell from the left.
  const struct {
    const char* content;
    const char* shown;
    const char* backwards;
  } cases[] = {{"<05D405D6> Tj", "זה", "הז"},
               {"10 0 Td <05D6> Tj -10 0 Td <05D4> Tj", "זה", "הז"},
               {"/H -10 Tf -1 0 0 -1 0 0 Tm <05D405D6> Tj", "זה", "הז"},
               {"3 Tr -1 0 0 1 20 0 Tm <05D605D4> Tj", "זה", "הז"},
               {"<05D20020 05D10020 05D0> Tj", "א ב ג", "ג ב א"},
               {"<05D2> Tj <0020> Tj 10 0 Td <05D1> Tj", "בג", "גב"},
               {"<0647 0630 0640 0647> Tj", "هذه", "هز"}};
  // Both searches are needed: a search that accepted either direction would pass the first and
  // fail the second.
  for (const auto& [content, shown, backwards] : cases) {
    Document document = page_showing("BT /H 10 Tf " + std::string(content) + " ET");
    EXPECT_EQ(find(document, {shown}).size(), 1) << content;
    EXPECT_EQ(find(document, {backwards}).size(), 0) << content;
  }

  // The last letter is a wide one that reaches back under the first.
  Document document = page_showing("BT /H 20 Tf <05D4> Tj /H 10 Tf 1 0 Td <05D6> Tj ET");
  // The larger letter covers 0 to 20 and the other one 1 to 11. The boxes overlap almost wholly,
  // yet the one that begins further right is still read first.
  EXPECT_EQ(find(document, {"זה"}).size(), 1);
}

// A sign such as a plus has no direction of its own. Beside "A" it has to stay with the Latin
// letter, also when the match goes on into the Hebrew words around it.
TEST(FindText, FindsLettersWithSignsAmongRightToLeftWords) {
  Document document = page_showing("BT /H 10 Tf <05D1 0020 0041002B 0020 05D0> Tj ET");
  for (const char* text : {"A+", "A+ ב", "א A+ ב"}) {
    // This demands exactly one match, and that its text reads as it was typed and not as it was
    // drawn.
    EXPECT_THAT(find(document, {text}),
                testing::ElementsAre(testing::Field(&TextMatch::text, text)));
  }
  // The signs can follow the order of the line, too.
  for (const std::string_view shown : {"0043002B002B", "002B002B0043"}) {
    document = page_showing("BT /H 10 Tf <05D1 0020" + std::string(shown) +
                            "0020 00310037 0020 05D0> Tj ET");
    EXPECT_EQ(find(document, {"17 C++"}).size(), 1);
  }
}

// A plain quote or hyphen within a longer text stands for its printed form. Typed alone it does
// not, or a search for "-" would stop at every dash of the page.
TEST(FindText, FindsPrintedSignsForThoseThatAreTyped) {
  const struct {
    std::string_view shown;  // O’Brien, “so” – and Hebrew lines, from left to right
    std::vector<std::string_view> found, missed;
  } cases[] = {
      {"/F1 10 Tf (O\\222Brien, \\223so\\224 \\226) Tj",
       {"O'Brien", "\"so\" -", "–"},
       {"-", "'", "\""}},
      {"/V 10 Tf <FF21> Tj", {"Ａ"}, {"A"}},
      // A hyphen leaves the numbers in their order, and a dash does not.
      {"/F1 10 Tf (67\\2261948 ) Tj /H 10 Tf <05D205D1> Tj",
       {"1948-67", "בג 1948-67"},
       {"בג 67-1948"}},
      {"/F1 10 Tf (05-03 ) Tj /H 10 Tf <05D205D1> Tj", {"05–03", "בג 05–03"}, {"03–05"}},
      {"/F1 10 Tf (1-1\\2261 ) Tj /H 10 Tf <05D205D1> Tj", {"1-1"}, {}},
  };
  // The terms in the first list must match once each, and those in the second not at all. An empty
  // second list leaves the reading in the other direction open.
  for (const auto& c : cases) {
    Document document = page_showing(fmt::format("BT {} ET", c.shown));
    for (const std::string_view term : c.found) {
      EXPECT_EQ(find(document, {std::string(term)}).size(), 1) << term << " in " << c.shown;
    }
    for (const std::string_view term : c.missed) {
      EXPECT_TRUE(find(document, {std::string(term)}).empty()) << term << " in " << c.shown;
    }
  }
  Document turkish =
      page_showing("BT /F1 9 Tf /Span << /ActualText <FEFF013000530131> >> BDC (x) Tj EMC ET");
  EXPECT_EQ(find(turkish, {.text = "isi", .case_insensitive = true}).size(), 1);
  EXPECT_TRUE(find(turkish, {"isi"}).empty());
}

// Latin words in a right-to-left line can each read from the left and yet follow one another from
// the right. "CSS ,HTML" beside a Hebrew word is then "HTML, CSS". A further word or number next
// to the pair, such as JS, SEE or 5, brings the count to 0.
TEST(FindText, FindsLatinTextsThatStandFromRightToLeft) {
  const struct {
    std::vector<std::string_view> parts;  // as they stand, the last one first
    const char* text;
    size_t count;
  } cases[] = {
      {{"CSS ,HTML השמ"}, "HTML, CSS", 1},         {{"השמ", "HTML", " ,", "CSS"}, "HTML, CSS", 1},
      {{"CSS , HTML השמ"}, "CSS, HTML", 0},        {{"CSS ,HTML 5 השמ"}, "HTML, CSS", 0},
      {{"JS CSS ,HTML השמ"}, "HTML, CSS", 0},      {{"(PHP) LOGIN השמ"}, "LOGIN (PHP)", 1},
      {{"SEE (PHP) LOGIN השמ"}, "LOGIN (PHP)", 0}, {{"השמ CSS ,HTML .7"}, "7. HTML, CSS", 1},
  };
  for (const auto& [parts, text, count] : cases) {
    // The pen starts at the right, and each part is put to the left of the one before it.
    std::string content = "BT /H 10 Tf 200 0 Td ";
    for (const std::string_view part : parts) {
      // Td counts from the start of the last part and not from its end, so a step as long as the
      // new part lets the two touch. "HTML" has 8 bytes and moves by -40 points, the width of its
      // four glyphs. The signed size keeps the product negative.
      const auto units = support::to_utf16be(part);
      // Two bytes are a glyph, which is as wide as an em.
      content += fmt::format("{} 0 Td <{}> Tj ", -5 * std::ssize(units), support::to_hex(units));
    }
    EXPECT_EQ(find(page_showing(content + "ET"), {text}).size(), count) << parts[0] << ": " << text;
  }
}

// Two words make a phrase only if they follow each other in the line as it is read. Being next to
// each other in the stream, or on neighbouring lines, is not enough.
TEST(FindText, FindsNoPhraseInWordsThatAreNoNeighbours) {
  // "אב" stands on the right, and "אב גד" further left.
  Document document =
      page_showing("BT /H 10 Tf 200 0 Td <05D105D0> Tj -200 0 Td <05D305D2 0020 05D105D0> Tj ET");
  const auto matches = find(document, {"אב גד"});
  ASSERT_EQ(matches.size(), 1);
  // The phrase ends at 50 on the right. With the lone word at 200 taken as its start, the edge
  // would be 220.
  EXPECT_EQ(matches[0].bbox.x1, 50);
  EXPECT_FALSE(matches[0].unsupported);

  // The words are drawn from the right, and once more to make them bold.
  document = page_showing(
      "BT /H 10 Tf 30 0 Td <05D105D0> Tj -30 0 Td <05D305D2> Tj"
      " 30.5 0 Td <05D105D0> Tj -30 0 Td <05D305D2> Tj ET");
  // The second drawing lies half a point to the right of the first, at 30.5 and 0.5. Each drawing
  // gives a match of its own, and no match may mix words of the two.
  EXPECT_EQ(find(document, {"אב גד"}).size(), 2);

  // Two lines, "א 5" and "ב 7".
  document =
      page_showing("BT /H 10 Tf 0 20 Td <0035 0020 05D0> Tj 0 -20 Td <0037 0020 05D1> Tj ET");
  // This would join the end of the lower line to the start of the upper one. The next query
  // crosses the line end in reading order and is found.
  EXPECT_TRUE(find(document, {"7 א"}).empty());
  EXPECT_EQ(find(document, {"5 ב"}).size(), 1);

  // Each word is one glyph, and the first one is drawn first.
  document = page_showing(
      "BT /F1 10 Tf 20 0 Td /Span << /ActualText <FEFF05D005D1> >> BDC (x) Tj EMC"
      " -20 0 Td /Span << /ActualText <FEFF05D205D3> >> BDC (x) Tj EMC ET");
  // The gap between the two glyphs counts as a blank although each has a whole word as its text,
  // so the letters on both sides of it do not run together.
  EXPECT_TRUE(find(document, {"אבג"}).empty());
  EXPECT_EQ(find(document, {"אב גד"}).size(), 1);
}

// A text at a place on a line, as codes of /H. Each letter is ten points wide.
std::string part_at(double x, std::string_view text) {
  // Tm sets the place outright, whatever was drawn before, so the parts can be put together in any
  // order.
  return fmt::format("1 0 0 1 {} 9 Tm <{}> Tj ", x, support::to_hex(support::to_utf16be(text)));
}

// A program can write the parts of a line in any order, and the reading must not depend on it. All
// orders are tried, as a rule based on neighbours in the stream may hold for some of them by
// chance.
TEST(FindText, ReadsALineInWhateverOrderItsPartsAreDrawn) {
  // "זו חברת IBM ולא חנות HP" as it is seen.
  std::vector<std::string> parts = {part_at(0, "HP"),    part_at(30, "תונח"),  part_at(80, "אלו"),
                                    part_at(120, "IBM"), part_at(160, "תרבח"), part_at(210, "וז")};
  // Permutations go upwards from the sorted order and end after the last one, so without the sort
  // some would be left out. Six different parts give 720 orders.
  std::ranges::sort(parts);
  do {
    const std::string content = fmt::format("BT /H 10 Tf {} ET", fmt::join(parts, ""));
    Document document = page_showing(content);
    TextEditSession session = begin_text_edit(document).value();
    // Both words are on the line, but others stand between them.
    EXPECT_TRUE(session.find_text({"חנות IBM"})->empty()) << content;
    EXPECT_TRUE(session.find_text({"IBM HP"})->empty()) << content;
    const std::vector<TextMatch> matches = session.find_text({"חברת IBM"}).value();
    ASSERT_EQ(matches.size(), 1) << content;
    EXPECT_EQ(matches[0].text, "חברת IBM") << content;
    // The box runs from the left of "IBM" at 120 to the right of the Hebrew word, which starts at
    // 160 and has four letters of ten points. The blank between 150 and 160 is only a gap, so the
    // match has two spans.
    EXPECT_EQ(matches[0].bbox.x0, 120) << content;
    EXPECT_EQ(matches[0].bbox.x1, 200) << content;
    EXPECT_EQ(matches[0].spans.size(), 2) << content;
    // Its id names both parts.
    ASSERT_TRUE(session.stage_replace(matches[0].id, "", {})) << content;
    // The phrase is already staged, so staging either of its words has to fail. If one of them
    // went through, the id of the phrase would have missed that part.
    for (const char* part : {"IBM", "חברת"}) {
      EXPECT_EQ(session.stage_replace(session.find_text({part})->at(0).id, "", {}).error().kind(),
                TextEditError::Overlap);
    }
  } while (std::ranges::next_permutation(parts).found);
}

// The page is turned a quarter to either side, so the lines of the word run up or down in page
// coordinates. The watermark at 45 degrees is drawn in three operations, more than the word
// itself, and must not decide the direction of the page.
TEST(FindText, FindsWordsOfTurnedPagesWithASlantedWatermark) {
  for (const char* turn : {"0 1 -1 0 90 0", "0 -1 1 0 0 90"}) {
    for (const char* word : {"<05D205D105D0> Tj", "20 0 Td -20 Tc <05D005D105D2> Tj"}) {
      Document document = page_showing(
          fmt::format("{} cm BT /H 10 Tf {} .7 .7 -.7 .7 9 9 Tm /F1 10 Tf (co) Tj (p) Tj (y) Tj ET",
                      turn, word));
      EXPECT_EQ(find(document, {"אבג"}).size(), 1) << turn << word;
      EXPECT_TRUE(find(document, {"גבא"}).empty()) << turn << word;
    }
  }
}

TEST(FindText, FindsPhrasesOverALineEndInEachColumn) {
  // The right column has its lines at heights 20 and 9, the left one at 25 and 14. From the top
  // the lines thus alternate between the columns, and sorting by height alone would mix them.
  Document document = page_showing(
      "BT /H 10 Tf 100 20 Td <05D105D0> Tj 0 -11 Td <05D305D2> Tj"
      " -50 16 Td <05D505D4> Tj 0 -11 Td <05D705D6> Tj ET");
  for (const char* phrase : {"אב גד", "הו זח"}) EXPECT_EQ(find(document, {phrase}).size(), 1);
  // The end of the right column is not carried on into the start of the left one.
  EXPECT_TRUE(find(document, {"גד הו"}).empty());
}

// The same number can be typed with European, Arabic or Persian digits, and some letters differ by
// keyboard. The other cases place words over each other or give several letters to a glyph.
TEST(FindText, ReadsOtherKindsOfLettersAndDigitsInLinesFromTheRight) {
  const struct {
    std::string content;
    std::vector<std::string_view> found, missed = {};
  } cases[] = {
      // "علي 1402", as an Arabic and as a Persian keyboard have it.
      {part_at(0, "1402 ") + part_at(50, "يلع"), {"علي 1402", "علی ۱۴۰۲", "علي ١٤٠٢", "۱۴۰۲"}},
      // A date that stands as it is typed beside a Hebrew letter, and turned beside an Arabic one.
      {part_at(0, "12-3 ") + part_at(50, "ב"), {"ב 12-3", "12-3"}, {"3-12"}},
      {part_at(0, "12-3 ") + part_at(50, "ب"), {"ب 3-12", "3-12"}},
      // A flat, and the letters of one glyph, of which two are the same.
      {part_at(0, "12א ") + part_at(50, "בג"), {"12א"}},
      {"/Span << /ActualText <FEFF0627064406440647> >> BDC <05D0> Tj EMC", {"الله"}},
      // A long word that a program wrote over the next one.
      {part_at(0, "בבבבב") + part_at(30, "גג"), {"בבבבב", "גג"}},
      // A blank that a program drew under another word.
      {part_at(0, "הדגבא") + part_at(1, " ") + part_at(55, "HP IBM"), {"IBM אבגדה"}}};
  // Most places follow from ten points a glyph: "1402 " has five and fills 0 to 50, where the
  // Arabic word begins. Where a part starts earlier than that, the overlap is intended.
  for (const auto& c : cases) {
    Document document = page_showing("BT /H 10 Tf " + c.content + " ET");
    for (const std::string_view term : c.found) {
      EXPECT_EQ(find(document, {std::string(term)}).size(), 1) << term << " in " << c.content;
    }
    for (const std::string_view term : c.missed) {
      EXPECT_TRUE(find(document, {std::string(term)}).empty()) << term << " in " << c.content;
    }
  }
}

// Vowel points on the page are ignored if the query has none. If it has some, they must agree.
TEST(FindText, PassesOverVowelPointsThatNobodyTyped) {
  Document document =
      page_showing("BT /F1 10 Tf /Span << /ActualText <FEFF05E905C105B605DC> >> BDC (x) Tj EMC ET");
  EXPECT_EQ(find(document, {"של"}).size(), 1);
  EXPECT_EQ(find(document, {"\u05E9\u05C1\u05B6\u05DC"}).size(), 1);
  // U+05C2 stands here for the U+05C1 of the page, so the points contradict each other.
  EXPECT_TRUE(find(document, {"\u05E9\u05C2\u05B6\u05DC"}).empty());
}

// Each of the three pages has the word in small letters at height 0 and in capitals at height 50.
// That makes 3 matches with case and 6 without, from which the filters take their share.
TEST(FindText, NarrowsByCasePagesRegionAndLimit) {
  fixtures::PdfBuilder pdf;
  const std::string fonts = add_fonts(pdf);
  for (int i = 0; i < 3; ++i) {
    pdf.add_page("BT /F1 10 Tf (\\351t\\351) Tj 0 50 Td (\\311T\\311) Tj ET", fonts);
  }
  Document document = load(pdf.build());
  const auto count = [&](TextQuery query) {
    query.text = "été";
    query.case_insensitive = true;
    return find(document, query).size();
  };
  EXPECT_EQ(find(document, {"été"}).size(), 3);
  EXPECT_EQ(count({}), 6);
  // Pages beyond the last are no error: 2 to 99 leaves two pages with two matches each. The range
  // 3 to 2 is empty.
  EXPECT_EQ(count({.pages = PageRange{2, 99}}), 4);
  EXPECT_EQ(count({.pages = PageRange{3, 2}}), 0);
  EXPECT_EQ(count({.limit = 3}), 3);
  EXPECT_EQ(count({.limit = 0}), 0);
  // By default a region only has to touch a match. From 7 to 49 it reaches the top of the lower
  // word and the foot of the upper one, and a point less on either side reaches neither.
  EXPECT_EQ(count({.region = Region{2, {0, 7, 5, 49}}}), 2);
  EXPECT_EQ(count({.region = Region{2, {0, 8, 5, 48}}}), 0);
  // Here the whole box has to lie inside. The upper word sticks out above 57, so only the lower
  // one is left.
  EXPECT_EQ(count({.region = Region{2, {0, -2, 99, 57}, RegionRelation::Contained}}), 1);
  // An empty text is refused, since it would otherwise match everywhere or nowhere.
  EXPECT_EQ(begin_text_edit(document)->find_text({""}).error().kind(), TextEditError::EmptyQuery);
}

// A match that cannot be edited is still found and says why. No reason means that it can be
// replaced, even if it is spread over several operations.
TEST(FindText, TellsWhyAMatchCannotBeEdited) {
  const struct {
    std::string content;
    std::optional<Unsupported> reason;
    std::string text = "in";
  } cases[] = {
      {"ET /Form Do BT", std::nullopt},
      {"ET /DrawsItself Do BT", Unsupported::FormXObject},
      {"(i) Tj /F1 10 Tf (n) Tj", Unsupported::MixedStyle},
      {"(i) Tj 0.5 g (n) Tj", Unsupported::MixedStyle},
      {"(i) Tj 2 0 0 2 6 0 Tm (n) Tj", Unsupported::MixedStyle},
      {"(i) Tj /Span << /ActualText (x) >> BDC /A BMC (n) Tj EMC EMC", std::nullopt},
      {"(i) Tj /Span << /ActualText (n) >> BDC (x) Tj (y) Tj EMC", std::nullopt},
      {"/Span << /ActualText (int) >> BDC (i) Tj (nt) Tj EMC", Unsupported::ActualText},
      {"/Span << /ActualText (fi) >> BDC (\\1) Tj EMC (n) Tj", Unsupported::ActualText},
      {"/A << /ActualText (one) >> BDC /Span << /ActualText (in) >> BDC (in) Tj EMC (e) Tj EMC",
       Unsupported::ActualText},
      {"/Span << /ActualText (in) >> BDC (in) Tj ET 0 0 9 9 re f BT EMC", Unsupported::ActualText},
      {"/Span /Named BDC (in) Tj EMC", Unsupported::ActualText},
      {"/Span << /ActualText (i n) >> BDC (IN) Tj EMC", Unsupported::ActualText, "IN"},
      {"(\\1n) Tj", Unsupported::PartialGlyph},
      {"(1) Tj 0 -10 Td (2) Tj", Unsupported::LineBreak, "1 2"},
      {"(i-) Tj 0 -10 Td (n) Tj", Unsupported::LineBreak},
      {"[(1) -1100 (n)] TJ", Unsupported::WideGap, "1 n"},
      {"[(i) -500 ( ) -500 (n) -500 (o)] TJ", std::nullopt, "i n"},  // as far apart as all letters
      {"/V 10 Tf <0069006E> Tj", Unsupported::VerticalText},
      // One of the words can be replaced.
      {"(in) Tj 0.5 g (to) Tj /F1 10 Tf ( it) Tj", std::nullopt, "into it"},
      {"(i) Tj 0 -10 Td (n) Tj", std::nullopt, "i n"},
      {"[(i) -1100 (n)] TJ", std::nullopt, "i n"}};
  // The content starts inside a text object. Cases that draw a form or a path therefore close it
  // first and open another for the ET at the end.
  for (const auto& [content, reason, text] : cases) {
    fixtures::PdfBuilder pdf;
    const std::string word = "BT (in) Tj ET";
    const int form = pdf.add_stream("/Subtype /Form", word);
    // The form has no resources of its own, so its /DrawsItself comes from those of the page,
    // where the name leads back to this very form. The search has to end in spite of that and to
    // report the word once.
    const int loop = pdf.add_stream("/Subtype /Form", word + " /DrawsItself Do");
    pdf.add_page("BT /C 10 Tf " + content + " ET",
                 add_fonts(pdf) + " /XObject << /Form " + fixtures::ref(form) + " /DrawsItself " +
                     fixtures::ref(loop) + " >> /Properties << /Named << /ActualText (in) >> >>");
    EXPECT_THAT(find(load(pdf.build()), {text}),
                testing::ElementsAre(testing::Field(&TextMatch::unsupported, reason)))
        << content;
  }
}

// Every place on the page starts like the text that is sought.
TEST(FindText, CountsTheWorkOnRepeatedLetters) {
  const std::string letters(30'000, 'a');
  fixtures::PdfBuilder pdf;
  pdf.add_page("BT /F1 1 Tf (" + letters + ") Tj ET", add_fonts(pdf));
  Document document = load(pdf.build());
  // The limit holds while this object lives. It is made after the page is loaded, so that it bears
  // on the searches.
  const support::WorkLimit limit(100'000'000);
  EXPECT_TRUE(find(document, {"b" + letters}).empty());
  EXPECT_THROW((void)find(document, {letters.substr(15'000) + "b"}), support::WorkLimitExceeded);
}

// Only the first glyph names the text, and all others have it too.
TEST(FindText, CountsTheWorkOnALongTextThatManyGlyphsHave) {
  const std::string text(1000, 'x');
  const std::string glyphs(20'000, 'a');
  Document document = page_showing("/ReversedChars BMC BT /C 1 Tf /Span << /ActualText (" + text +
                                   ") >> BDC (a) Tj EMC /Span << /ActualText () >> BDC (b" +
                                   glyphs + ") Tj EMC ET EMC");
  const support::WorkLimit limit(3'000'000'000);
  EXPECT_THROW((void)find(document, {"y"}), support::WorkLimitExceeded);
}

// A million letters, of which the lines have several readings.
TEST(FindText, CountsTheMemoryForLongTextsBesideRightToLeftLetters) {
  std::string content = "BT /H 1 Tf <05D0> Tj ";
  const std::string text(10'000, 'x');
  for (int i = 0; i < 100; ++i)
    content += "/Span << /ActualText (" + text + ") >> BDC <0041> Tj EMC ";
  Document document = page_showing(content + "ET");
  const support::WorkLimit limit(6'000'000'000);
  EXPECT_THROW((void)find(document, {"y"}), support::WorkLimitExceeded);
}

// The second operation under the /ActualText has no letter of its own, at the very end of the page.
TEST(FindText, FindsHebrewThatEndsInSeveralOperationsOfOneText) {
  Document document = page_showing(
      "BT /H 10 Tf <05D205D1> Tj /Span << /ActualText <FEFF05D0> >> BDC <0041> Tj <0042> Tj EMC "
      "ET");
  EXPECT_EQ(find(document, {"אבג"}).size(), 1);
  // Here three operations share two letters, so at least one has none. The word must still be
  // found, and only once.
  document = page_showing(
      "BT /F1 9 Tf /Span << /ActualText <FEFF05D005D1> >> BDC (a) Tj (b) Tj (c) Tj EMC ET");
  EXPECT_EQ(find(document, {"אב"}).size(), 1);
}

// Whether the numbers are turned depends on a letter that stands far from all of them.
TEST(FindText, TakesLittleWorkForManyNumbersInALongLine) {
  constexpr int kCount = 10'000;
  std::string line;
  for (int i = 0; i < kCount; ++i) line += "1 2, ";
  line.append(300'000, 'x');
  Document document = page_showing("BT /C 1 Tf (" + line +
                                   ") Tj /Span << /ActualText <FEFF05D0> >> BDC (a) Tj EMC ET");
  const support::WorkLimit limit(3'000'000'000);
  // Each "1 2" is read as "2 1" because of the letter at the far end, which gives one match for
  // each pair.
  EXPECT_EQ(find(document, {"2 1"}).size(), kCount);
}

}  // namespace
}  // namespace pdf_manip::text_edit
