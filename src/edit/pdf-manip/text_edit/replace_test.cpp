/*
 * Tests the replacing of text from end to end: small documents are built in memory, a text in them
 * is replaced, and the outcome is read from the report, the page's content, a new search or
 * outside tools. The expected numbers follow from the sizes in use: at size 10 a letter of /C is 6
 * points wide, and 1000 units in a TJ array are 10 points, with positive ones moving the pen back.
 * Most tests go through a helper that throws on a refusal, while those that expect one call the
 * variant that returns it.
 */
#include <fmt/core.h>
#include <gmock/gmock.h>

#include "base/fixtures/interruption.h"
#include "base/fixtures/workspace.h"
#include "base/support/work.h"
#include "edit/pdf-manip/testing/documents.h"
#include "edit/pdf-manip/text_edit/session.h"

namespace pdf_manip::text_edit {
namespace {

using fixtures::ref;
using tavorine_morsane::load;
using testing::HasSubstr;

// Applies the matches that can be replaced and reports the others as failed, where the default
// refuses the whole commit because of one.
const ReplaceOptions kBestEffort{.commit_policy = CommitPolicy::BestEffort};

// Gives a refusal back as an error. The Overview is made anew for each call, since an earlier call
// may have changed the document.
CommitResult try_replace(Document& document, const TextQuery& query, std::string_view replacement,
                         const ReplaceOptions& options = {}) {
  return replace_text(document, {}, query, replacement, options,
                      std::make_shared<const Overview>(document));
}

// For replacements that must go through: a refusal is thrown with its message, so that it fails
// the test at once.
TextReplacementReport replace(Document& document, std::string text, std::string_view replacement,
                              const ReplaceOptions& options = {}) {
  auto report = try_replace(document, {std::move(text)}, replacement, options);
  if (!report) throw std::runtime_error(report.error().message());
  return *std::move(report);
}

// Built once and shared by the tests. It has no "c", "i", "q", "u" or "x", which the tests use to
// force another font or a failure.
const std::string& sample_font() {
  static const std::string font = true_type_subset("abdelnortwz Жук");
  return font;
}

// Its ToUnicode map and widths claim all the small letters.
std::string add_subset_font(fixtures::PdfBuilder& pdf) {
  // Codes 0x44 to 0x5D read as "a" to "z", so <0052004F0047> is "old": 0x52 is 14 after 0x44, and
  // "o" is 14 after "a". Codes 68 to 80, "a" to "m", are 550 wide, and the rest 700. The program
  // itself draws only the letters of sample_font().
  const int program = pdf.add_stream("", sample_font());
  const int map = pdf.add_stream("",
                                 "begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange "
                                 "1 beginbfrange <0044> <005D> <0061> endbfrange endcmap");
  return ref(pdf.add(
      "<< /Type /Font /Subtype /Type0 /BaseFont /AAAAAA+Sans /Encoding /Identity-H /ToUnicode " +
      ref(map) +
      " /DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /AAAAAA+Sans"
      " /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >>"
      " /W [68 80 550 81 93 700] /FontDescriptor << /FontName /AAAAAA+Sans /Flags 4 /FontFile2 " +
      ref(program) + " >> >>] >>"));
}

// Has an independent reader confirm that on each page `replacement` starts where "old" did, and
// that every other glyph has its former place, size and font. Gives the new words' fonts.
std::string check_with_reader(const std::string& before, const Document& after,
                              std::string_view replacement) {
  const fixtures::Workspace workspace;
  workspace.write("before.pdf", before);
  workspace.write("after.pdf", saved(after));
  workspace.write("word", replacement);
  workspace.run("qpdf --check after.pdf");
  // Each glyph is compared as character, origin, size and font. The new page is cut at the place
  // of the first "old", by the length of the new word, and what is left on both sides must match
  // the old page to 0.01 points. One font name per page is printed, without its subset prefix and
  // with a blank after it; an empty word prints nothing.
  return workspace.run_python(R"(
import fitz, math
def glyphs(page):
    return [(chr(c[0]), c[2], round(span["size"], 2), span["font"])
            for span in page.get_texttrace() for c in span["chars"]]
word = open("word", encoding="utf-8").read()
for old, new in zip(map(glyphs, fitz.open("before.pdf")), map(glyphs, fitz.open("after.pdf"))):
    text = "".join(g[0] for g in old)
    at = text.index("old")
    assert "".join(g[0] for g in new) == text.replace("old", word), (text, new)
    for a, b in zip(old[:at] + old[at + 3:], new[:at] + new[at + len(word):]):
        assert math.dist(a[1], b[1]) < 0.01 and a[2:] == b[2:], (text, a, b)
    if word:
        assert math.dist(old[at][1], new[at][1]) < 0.01, text
        print(new[at][3].split("+")[-1], end=" ")
)");
}

// Gives 11 pages with one "old" each: eight from the list and three with subset fonts. The count
// is checked by the test, so a page added here changes it.
std::string many_ways_to_show_a_word() {
  fixtures::PdfBuilder pdf;
  const std::string fonts = add_fonts(pdf);
  // A content that begins with ET closes the text object opened around it and later opens its own,
  // so that the operators stay paired. In the last one the image has 4 x 1 pixels of one byte, and
  // these four bytes are " EI " themselves: whoever ends the image at the first EI reads the rest
  // wrongly.
  for (const std::string content : {
           "[(an o) 40 (l) -30 (d t) 120 (ale) -500] TJ (after) Tj",
           "(o) Tj (l) Tj ET BT 27.78 100 Td (d) Tj ( on) Tj 0 -12 Td (below) Tj",
           "0 1.5 -1.5 0 90 20 Tm 0.5 Tc 2 Tw 80 Tz 3 Ts (the old one) Tj",
           "ET 0.8 0.6 -0.6 0.8 0 0 cm BT 60 30 Td (old) Tj (er) Tj",
           "12 TL (first) Tj (old) ' ( line) Tj (last) '",
           "12 TL 3 1 (so old now) \" (a b) '",
           "2 Tc [(so ) 200 (o) 200 (l) 200 (d) 200 (er)] TJ",
           "ET q 9 0 0 9 0 0 cm BI /W 4 /H 1 /BPC 8 /CS /G ID  EI  EI Q BT 9 9 Td (old!) Tj",
       }) {
    pdf.add_page("BT /F1 10 Tf 20 100 Td " + content + " ET", fonts);
  }
  const std::string subset = add_subset_font(pdf);
  // Reads "bolder". Word spacing applies to the one-byte code 32 alone, so 9 Tw must move nothing
  // among two-byte codes.
  pdf.add_page("BT /S 10 Tf 20 100 Td 9 Tw <00450052004F004700480055> Tj ET",
               "/Font << /S " + subset + " >>");
  // The word begins in one font and ends in another, so a single match spans both.
  pdf.add_page("BT /S 10 Tf 20 100 Td <00440052> Tj /T 10 Tf <004F0047> Tj <0048> Tj ET",
               "/Font << /S " + subset + " /T " + add_subset_font(pdf) + " >>");
  // Here the font and its size come from the graphics state, and no Tf names them.
  pdf.add_page("/G gs BT 20 100 Td <0052004F0047> Tj <0048> Tj ET",
               "/ExtGState << /G << /Font [" + subset + " 10] >> >>");
  return pdf.build();
}

TEST(ReplaceText, MovesNoOtherGlyph) {
  const std::string file = many_ways_to_show_a_word();
  const auto font =
      unicode_font::UnicodeFont::from_bytes(support::to_vector(sample_font())).value();
  // The last column is how the printed list ends. The three subset pages come last, after a page
  // in Helvetica. "quiz" has letters that the subset lacks, so those three pages turn to Helvetica
  // as well.
  const std::tuple<std::string_view, ReplaceOptions, std::string_view> cases[] = {
      {"newer", {}, "Helvetica Sans Sans Sans "},
      {"", {}, ""},
      {"renewed", {.fit = FitPolicy::ShrinkToFit}, "Helvetica Sans Sans Sans "},
      {"a\nnew\nrow", {.fit = FitPolicy::Reflow}, "Helvetica Sans Sans Sans "},
      {"quiz", {.font_fallback = InjectStandardFont()}, "Helvetica Helvetica Helvetica "},
      {"Жук z", {.font_fallback = font}, "DejaVuSans DejaVuSans DejaVuSans "}};
  for (const auto& [replacement, options, fonts] : cases) {
    Document document = load(file);
    EXPECT_EQ(replace(document, "old", replacement, options).replacements_applied, 11);
    std::string shown(replacement);
    // A line break draws no glyph, so "a\nnew\nrow" reaches the reader as "anewrow".
    std::erase(shown, '\n');
    EXPECT_THAT(check_with_reader(file, document, shown), testing::EndsWith(std::string(fonts)));
  }
}

TEST(ReplaceText, ReportsTheFit) {
  struct Case {
    std::string_view replacement;
    FitPolicy fit, applied;
    geometry::Rect box;
    double size;
    size_t lines;
    bool overflow;
  };
  using enum FitPolicy;
  // The old box is {0, -2, 30, 8}.
  const Case cases[] = {{"abcdefgh", Exact, Exact, {0, -2, 48, 8}, 10, 1, true},
                        {"abcdefghij", ShrinkToFit, ShrinkToFit, {0, -1, 30, 4}, 5, 1, false},
                        {"abc", ShrinkToFit, Exact, {0, -2, 18, 8}, 10, 1, false},
                        {"ab cd", Reflow, Exact, {0, -2, 30, 8}, 10, 1, false},
                        {"ab cd  toolong e\nf", Reflow, Reflow, {0, -38, 42, 8}, 10, 4, true},
                        {"", Reflow, Exact, {0, -2, 0, 8}, 10, 0, false}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.replacement);
    // The marked content with an MCID is what makes each result report affected tags.
    Document document = page_showing("/P << /MCID 0 >> BDC BT /C 10 Tf (stale) Tj ET EMC");
    const auto result = replace(document, "stale", c.replacement, {.fit = c.fit}).results.at(0);
    const AppliedReplacement& applied = result.applied.value();
    // Each box has to contain the other when widened by a millionth, which makes them equal up to
    // rounding.
    EXPECT_TRUE(applied.new_bbox.inflated(1e-6, 1e-6).contains(c.box));
    EXPECT_TRUE(c.box.inflated(1e-6, 1e-6).contains(applied.new_bbox));
    EXPECT_THAT(applied,
                testing::FieldsAre(testing::_, "C", false, testing::DoubleNear(c.size, 1e-6),
                                   c.applied, c.lines, c.overflow, false));
    // There is exactly one diagnostic on overflow, and none otherwise.
    EXPECT_EQ(result.diagnostics.size(), c.overflow);
    EXPECT_TRUE(result.tags_affected);
  }

  Document document = page_showing("BT /C 10 Tf 15 TL (stale) Tj ET");
  replace(document, "stale", "two lines", {.fit = FitPolicy::Reflow});
  // "two lines" would be 54 wide, so it breaks after "two". The second line lies 15 points lower,
  // as TL says, and its top is at 8 - 15 = -7.
  EXPECT_EQ(begin_text_edit(document)->find_text({"lines"})->at(0).bbox.y1, -7);

  // The spacing after the last letter belongs to neither box.
  document = page_showing("BT /C 10 Tf 2 Tc (stale) Tj ET");
  // Five letters of 6 points and four spacings of 2 make 38; counting the last spacing would give
  // 40.
  const auto result = replace(document, "stale", "fresh").results.at(0);
  EXPECT_EQ(result.old_bbox.x1, 38);
  EXPECT_FALSE(result.applied.value().overflow);
}

TEST(ReplaceText, KeepsASpacingThatOnlyTheOldLineTells) {
  // `x1` is where "newer" ends if it starts at 0: five letters of 6 points and the four gaps
  // between them. At size 10, -240 in the array widens a gap by 2.4 points.
  const struct {
    std::string content, text;
    double x1;
  } cases[] = {
      // All that remains of its line, so it would fall apart if each letter were placed.
      {"[(o) -300 (n) -300 ( ) -300 (a) -300 (t)]", "on at", 5 * 6 + 4 * 3},
      // The other word has gaps of its own.
      {"[(o) -240 (n) -240 (e) -240 ( ) -160 (a) -160 (t)]", "one", 5 * 6 + 4 * 2.4},
      {"[(o) -160 (n) -160 (e) -160 ( ) -240 (a) -240 (t)]", "one", 5 * 6 + 4 * 1.6},
  };
  for (const auto& [content, text, x1] : cases) {
    Document document = page_showing("BT /C 10 Tf " + content + " TJ ET");
    replace(document, text, "newer");
    const auto found = begin_text_edit(document)->find_text({"newer"}).value();
    // Finding one whole word matters as much as its width, since gaps taken for blanks would break
    // it up.
    ASSERT_EQ(found.size(), 1) << content;
    EXPECT_NEAR(found[0].bbox.x1, x1, 1e-3) << content;
  }
}

TEST(ReplaceText, SpacesOutAWordOfALetterSpacedPhraseAsItsLineIs) {
  for (const std::string_view replacement : {"(555) 124-4567", "(555) 12 : 123-4567"}) {
    std::string content;
    // Codes are written in hexadecimal so that the closing bracket needs no escape. Each -150 puts
    // 1.5 points before its letter.
    for (const char c : std::string_view("555) 123-4567")) content += fmt::format("-150 <{:x}>", c);
    Document document = page_showing("BT /C 10 Tf [<28> " + content + "] TJ ET");
    replace(document, "(555) 123-4567", replacement);
    const auto found = begin_text_edit(document)->find_text({std::string(replacement)}).value();
    ASSERT_EQ(found.size(), 1) << replacement;
    const auto letters = static_cast<double>(replacement.size());
    // Blanks are spaced like letters: the 14 characters of the first replacement take 14 * 6 + 13
    // * 1.5 = 103.5 points.
    EXPECT_NEAR(found[0].bbox.x1, letters * 6 + (letters - 1) * 1.5, 1e-3) << replacement;
  }
}

TEST(ReplaceText, DoesNotSpaceOutTheLabelOfALetterSpacedText) {
  for (const std::string gap : {"-1000", "-6000"}) {
    // The label stands 10 or 60 points before text whose letters are 3 points apart. Its own
    // letters touch, so the six of "newer:" must end at 36.
    Document document = page_showing("BT /C 10 Tf [(on:) " + gap +
                                     " (b) -300 (e) -300 ( ) -300 (a) -300 (t)] TJ ET");
    const auto result = replace(document, "on:", "newer:").results.at(0);
    EXPECT_NEAR(result.applied.value().new_bbox.x1, 6 * 6, 1e-3) << gap;
  }
}

TEST(ReplaceText, WritesOnlyGlyphsThatExist) {
  fixtures::PdfBuilder pdf;
  // The font already bears the name TvF1, so an added one has to be called TvF2.
  pdf.add_page(
      "BT /TvF1 10 Tf <0052004F0047> Tj ET",
      "/Font << /TvF1 " + add_subset_font(pdf) + " /T << /Subtype /Type1 /BaseFont /Courier >> >>");
  const Document original = load(pdf.build());
  const auto font =
      unicode_font::UnicodeFont::from_bytes(support::to_vector(sample_font())).value();
  // `outcome` is the name of the font used, or the code of the first diagnostic if nothing was
  // applied. The subset can write "bolt" but not "colt", for want of a "c", and the font given
  // last has a "Ж" but no "x".
  const std::tuple<std::string_view, FontFallback, std::string_view> cases[] = {
      {"bolt", InjectStandardFont(), "TvF1"},          {"colt", DenyFallback(), "unencodable"},
      {"colt", InjectStandardFont(), "TvF2"},          {"Ж", InjectStandardFont(), "unencodable"},
      {"a\tb", InjectStandardFont(), "unencodable"},   {"colt", NamedFont{"T"}, "T"},
      {"colt", NamedFont{"Absent"}, "font_not_found"}, {"Жx", font, "unencodable"}};
  for (const auto& [replacement, fallback, outcome] : cases) {
    Document document = original;
    ReplaceOptions options = kBestEffort;
    options.font_fallback = fallback;
    const auto result = replace(document, "old", replacement, options).results.at(0);
    EXPECT_EQ(result.applied ? result.applied->font_used : result.diagnostics.at(0).code, outcome);
    // A replacement that fails must leave the file the same to the byte, without so much as an
    // unused font added.
    EXPECT_EQ(saved(document) == saved(original), !result.applied) << replacement;
  }
  // These four bytes are merely the tag that opens an OpenType font with CFF outlines, so no font
  // comes of them.
  EXPECT_FALSE(unicode_font::UnicodeFont::from_bytes(support::to_vector("OTTO")));
}

TEST(ReplaceText, ChangesAllOrNothing) {
  const ReplaceOptions options{
      .font_fallback =
          unicode_font::UnicodeFont::from_bytes(support::to_vector(sample_font())).value()};
  for (const auto kind :
       {fixtures::Interruption::WorkLimit, fixtures::Interruption::FailedAllocation}) {
    fixtures::PdfBuilder pdf;
    const std::string fonts = add_fonts(pdf);
    // The word stands once on the page and once in a form that the page draws. One commit has to
    // change both streams, and it needs a font for the new letters besides.
    const std::string form = ref(pdf.add_stream("/Subtype /Form /Resources << " + fonts + " >>",
                                                "BT /C 10 Tf 0 50 Td (old) Tj ET"));
    pdf.add_page("BT /C 10 Tf (old) Tj ET /X Do", fonts + " /XObject << /X " + form + " >>");
    Document document = load(pdf.build());
    // The saved bytes serve as the document's state, by which a half-made change would show.
    interrupt(
        kind, [&] { replace(document, "old", "Жук", options); }, [&] { return saved(document); });
    // After the interruptions the change must still go through in full, on the page and in the
    // form.
    EXPECT_EQ(begin_text_edit(document)->find_text({"Жук"})->size(), 2);
  }
}

TEST(ReplaceText, LeavesPagesThatShareTheStream) {
  fixtures::PdfBuilder pdf;
  const std::string resources = " /Resources << " + add_fonts(pdf) + " >>";
  // Both pages begin with this stream and end with one of their own, so "secret" is split between
  // two streams on each.
  const std::string start = ref(pdf.add_stream("", "BT /C 10 Tf (sec) Tj"));
  for (const char* end : {"(ret) Tj ET", "(ret) Tj (!) Tj ET"}) {
    const std::string contents = " /Contents [" + start + " " + ref(pdf.add_stream("", end)) + "]";
    // The page is written over, because its contents have to be an array that names the shared
    // stream.
    pdf.set(pdf.add_page(""), "<< /Type /Page /Parent 2 0 R" + resources + contents + " >>");
  }
  Document document = load(pdf.build());
  // The limit of 1 takes the match on the first page only, which must not change what the second
  // page shows.
  const auto report = try_replace(document, {.text = "secret", .limit = 1}, "x").value();
  EXPECT_THAT(report.pages_modified, testing::ElementsAre(1));
  EXPECT_EQ(report.containers_fused.size(), 1);
  EXPECT_EQ(report.next_revision.counter, 1);
  // The first page's former end must not stay behind in the file. The second page's end does not
  // match here, as "(!) Tj" comes before its ET.
  EXPECT_THAT(saved(document), testing::Not(HasSubstr("(ret) Tj ET")));
  // The second page still says "secret", so the first match is now on page 2.
  EXPECT_EQ(begin_text_edit(document)->find_text({"secret"})->at(0).page, 2);
}

TEST(ReplaceText, FollowsTheCommitAndSignaturePolicies) {
  // Code 1 is a ligature that reads "fi", so the text is "in fin". The second "in" begins inside
  // the ligature and cannot be replaced alone.
  Document document = page_showing("BT /C 10 Tf (in \\1n) Tj ET");
  const std::string before = saved(document);
  const auto refused = try_replace(document, {"in"}, "on");
  EXPECT_EQ(refused.error().message(),
            "commit failed: match covers part of a ligature (partial_glyph)");
  EXPECT_EQ(saved(document), before);

  // What is left of the signature of a file that was merged into this one.
  const ObjectId field =
      document.add_object(tavorine_morsane::parse("<< /FT /Sig /V << /ByteRange [0 1 2 3] >> >>"));
  // The field belongs to no form yet, so it does not count as a signature.
  EXPECT_FALSE(replace(document, "absent", "on").signatures_present);

  document.catalog_mut().value()->set("AcroForm", Dictionary{{"Fields", Array{field}}});
  // Best effort does not get past a signature; that takes the signature policy below.
  EXPECT_EQ(try_replace(document, {"in"}, "on", kBestEffort).error().error.kind(),
            TextEditError::Signed);
  // A search without a match changes nothing, so the signature stays valid and the revision stays
  // at its start.
  const auto idle = replace(document, "absent", "on");
  EXPECT_TRUE(idle.signatures_present && !idle.signatures_invalidated);
  EXPECT_EQ(idle.next_revision, DocumentRevision());

  ReplaceOptions options = kBestEffort;
  options.signature_policy = SignaturePolicy::AllowPostSignatureChange;
  const auto report = replace(document, "in", "on", options);
  // The whole word is replaced, and the one that cuts into the ligature is counted as failed.
  EXPECT_TRUE(report.replacements_applied == 1 && report.replacements_failed == 1);
  EXPECT_TRUE(report.signatures_invalidated);
  EXPECT_EQ(begin_text_edit(document)->find_text({"on fin"})->size(), 1);
}

// The codes stand as they are drawn, from the left, so a Hebrew word has its last letter first:
// <05D4 05E9 05DE> reads "משה". The expected contents are written the same way.
TEST(ReplaceText, KeepsTheOrderOfRightToLeftLetters) {
  // Written from left to right, as they stand on the page, and then one by one from the right.
  Document document = page_showing(
      "BT /H 10 Tf <05D4 05E9 05DE> Tj 0 50 Td <004E 0041 004D 0045 0053> Tj"
      " 90 50 Td <05DB> Tj -10 0 Td <05D4> Tj -10 0 Td <05DF> Tj ET");
  EXPECT_EQ(replace(document, "משה", "דן").replacements_applied, 1);
  // It ends where the longer name did.
  EXPECT_THAT(first_page_content(document), HasSubstr("[-1000.0<05DF05D3>] TJ"));
  // A name in the place of Latin letters, and the first two words in the first of two lines.
  replace(document, "NAMES", "אב גד הו", {.fit = FitPolicy::Reflow});
  // The word and its replacement line are both five characters of 10 points. The string starts
  // with the end of the second word, as that is leftmost; the third word goes to the next line.
  EXPECT_THAT(first_page_content(document), HasSubstr("<05D305D2002005D105D0> Tj"));
  // From where the last letter was, two ems to the left of the first.
  EXPECT_EQ(replace(document, "כהן", "לוי").replacements_applied, 1);
  EXPECT_THAT(first_page_content(document), HasSubstr("[2000.0<05D905D505DC>"));

  // A name that is the same in either order, a letter in a line from the left, the text of a scan,
  // which is written as it is read, and a number whose bracket was drawn after it, on its left.
  const std::tuple<std::string, std::string, std::string_view, std::string_view> cases[] = {
      {"<05D305D505D3> Tj", "דוד", "משה", "<05D405E905DE> Tj"},
      {"<0031003205D0> Tj", "12א", "34ב", "<0033003405D1> Tj"},
      {"3 Tr -1 0 0 1 50 0 Tm <05DB05D405DF> Tj", "כהן", "לוי", "<05DC05D505D9> Tj"},
      {"<05D0> Tj /F1 10 Tf -9 0 Td (6) Tj -3 0 Td (\\() Tj", "6(", "17(", "(\\(17)] TJ"},
      // Spacing takes the pen back over each letter.
      {"-20 Tc <05D305DF> Tj", "דן", "ב:", "<003A> -2000.0<05D1>] TJ"},
      {"-10 Tc <05D3> Tj", "ד", "ב:", "<003A> -1000.0<05D1>] TJ"}};
  // In the last two cases a letter moves the pen by 10 - 20 = -10 or 10 - 10 = 0 points. After the
  // colon on the left, the pen must thus go 20 or 10 points to the right, which is -2000 or -1000
  // at size 10.
  for (const auto& [content, text, replacement, expected] : cases) {
    document = page_showing("BT /H 10 Tf " + content + " ET");
    replace(document, text, replacement);
    EXPECT_THAT(first_page_content(document), HasSubstr(expected));
  }
}

TEST(ReplaceText, KeepsTheRightEndOfRightToLeftText) {
  // "דן" beside a label, 60 points from the left edge of the page, and where the second of the two
  // lines that take its place then stands. Each letter is ten points wide.
  const struct {
    // Both ends are counted from the 60 points by which the page is shifted. The word ends at 20
    // and the second line is 30 wide, so it starts at -10. With 2 Tc the old end is 10 + 2 + 10 =
    // 22 and the new line is 34 wide, which gives -12. In the last two cases the left end is kept
    // instead, so the line grows to the right.
    std::string content;
    double start, end;
  } cases[] = {{"<05DF05D3003A05DD05E9> Tj", -10, 20},
               {"2 Tc <05DF05D3003A05DD05E9> Tj", -12, 22},
               // A blank within the word is drawn elsewhere.
               {"[<05DF> -9000 <0020> 10000 <05D3003A05DD05E9>] TJ", -10, 20},
               {"40 0 Td <05E9> Tj -10 0 Td <05DD> Tj -10 0 Td <003A> Tj -10 0 Td <05D3> Tj"
                " -10 0 Td <05DF> Tj",
                -10, 20},
               {"-20 Tc 40 0 Td <05E905DD003A05D305DF> Tj", -10, 20},
               {"/H -10 Tf -1 0 0 -1 100 0 Tm <05DF05D3003A05DD05E9> Tj", 90, 120},
               {"3 Tr -1 0 0 1 50 0 Tm <05E905DD003A05D305DF> Tj", -10, 20},
               // It starts on the left beside a Latin label, and alone on a page that has more
               // Latin letters.
               {"<004E0041004D0045003A05DF05D3> Tj", 50, 80},
               {"<05DF05D3> Tj 0 50 Td <004E0041004D0045> Tj", 0, 30}};
  for (const auto& [content, start, end] : cases) {
    SCOPED_TRACE(content);
    Document document = page_showing("1 0 0 1 60 0 cm BT /H 10 Tf " + content + " ET");
    const auto result = replace(document, "דן", "אב משה", {.fit = FitPolicy::Reflow}).results.at(0);
    const geometry::Rect box = begin_text_edit(document)->find_text({"משה"})->at(0).bbox;
    EXPECT_DOUBLE_EQ(box.x0, 60 + start);
    EXPECT_DOUBLE_EQ(box.x1, 60 + end);
    // The first line has only two letters and lies within the three of the second, so the box of
    // both has the same ends.
    EXPECT_DOUBLE_EQ(result.applied->new_bbox.x0, 60 + start);
    EXPECT_DOUBLE_EQ(result.applied->new_bbox.x1, 60 + end);
  }
}

TEST(ReplaceText, KeepsALongerNumberOffItsLabel) {
  // Where "3456" starts that takes the place of "12", which starts at 100. Each letter is ten
  // points wide, and the label reads ":םש".
  const std::string label = "003A05DD05E9> Tj";
  const struct {
    // "12" covers 100 to 120, and "3456" is 40 wide. If its right end is kept it starts at 80 and
    // leaves the label free; if its left end is kept it starts at 100. `entries` go into the
    // page's dictionary.
    std::string content;
    double start;
    std::string_view entries = "";
  } cases[] = {
      {"<00310032" + label, 80},
      {"/H -10 Tf -1 0 0 -1 100 0 Tm <00310032" + label, 80},
      // In a row of figures that is read from the right, and in one from the left.
      {"<003100320020003700380020" + label, 80},
      {"<003100320020003700380020004E0041004D0045> Tj 0 50 Td <" + label, 100},
      {"<003100320041> Tj 0 50 Td <" + label, 100},
      // It would not be seen on the left.
      {"<00310032" + label, 100, "/CropBox [85 0 200 200]"},
      {"ET 85 0 115 200 re W n BT 100 0 Td <00310032" + label, 100},
      // In a cell of its own.
      {"ET q 80 0 40 200 re W n BT 100 0 Td <00310032> Tj ET Q BT 120 0 Td <" + label, 80}};
  for (const auto& [content, start, entries] : cases) {
    SCOPED_TRACE(content);
    fixtures::PdfBuilder pdf;
    pdf.add_page("BT /H 10 Tf 100 0 Td " + content + " ET", add_fonts(pdf), entries);
    Document document = load(pdf.build());
    const auto result = replace(document, "12", "3456").results.at(0);
    const geometry::Rect box = begin_text_edit(document)->find_text({"3456"})->at(0).bbox;
    EXPECT_DOUBLE_EQ(box.x0, start);
    EXPECT_DOUBLE_EQ(result.applied->new_bbox.x0, start);
  }
}

// Each of them would look at all the others to see what is beside it.
TEST(ReplaceText, TakesLittleWorkForAHeapOfLabels) {
  std::string content = "BT /H 10 Tf 100 0 Td";
  // "0 0 Td" takes the pen back to the start of the line, so all 2000 labels lie on one spot and
  // each is beside every other.
  for (int i = 0; i < 2000; ++i) content += " <00310032003A05DD05E9> Tj 0 0 Td";
  fixtures::PdfBuilder pdf;
  pdf.add_page(content + " ET", add_fonts(pdf));
  Document document = load(pdf.build());
  // Set after loading, so that the limit is spent on the replacement alone.
  const support::WorkLimit limit(500'000'000);
  const auto report = replace(document, "12", "3456");
  EXPECT_EQ(report.replacements_applied, 2000);
}

TEST(ReplaceText, WritesTheCodeOfABlankItself) {
  fixtures::PdfBuilder pdf;
  const auto map = [&](std::string_view mappings) {
    const std::string start = "begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange ";
    return "/Identity-H /ToUnicode " +
           ref(pdf.add_stream("", start + std::string(mappings) + " endcmap"));
  };
  // Control characters read as blanks too.
  const std::pair<std::string, std::string_view> cases[] = {
      {"/UniJIS-UTF16-H", "<006200200061> Tj"},
      {map("1 beginbfchar <0001> <0020> endbfchar"
           " 1 beginbfrange <0020> <007F> <0020> endbfrange"),
       "<006200200061> Tj"},
      {map("1 beginbfrange <0000> <FFFF> <0000> endbfrange"), "<006200200061> Tj"},
      {map("2 beginbfchar <0002> <000D> <0003> <0020> endbfchar"
           " 1 beginbfrange <0061> <007A> <0061> endbfrange"),
       "<006200030061> Tj"}};
  for (const auto& [encoding, _] : cases) {
    pdf.add_page("BT /F 10 Tf <00610062> Tj ET",
                 "/Font << /F << /Type /Font /Subtype /Type0 /BaseFont /Mincho /Encoding " +
                     encoding +
                     " /DescendantFonts [<< /Type /Font /Subtype /CIDFontType0 /BaseFont /Mincho"
                     " /CIDSystemInfo << /Registry (Adobe) /Ordering (Japan1) /Supplement 4 >> >>]"
                     " >> >>");
  }
  Document document = load(pdf.build());
  // There is one page per case, so each encoding must have taken its replacement.
  EXPECT_EQ(replace(document, "ab", "b a").replacements_applied, std::size(cases));
  for (size_t i = 0; i < std::size(cases); ++i) {
    const auto content = document.get_page_content(document.page_ids()[i]);
    EXPECT_THAT(std::string(support::as_text(content.value())), HasSubstr(cases[i].second));
  }
}

TEST(ReplaceText, WritesAHyphenThatTheFontCallsAMinusSign) {
  // The second font has a hyphen besides, as that of a formula.
  const std::pair<std::string, std::string_view> cases[] = {
      {"45 /minus 173 /hyphen", "(9-8) Tj"}, {"44 /minus /space /hyphen", "(9.8) Tj"}};
  for (const auto& [names, expected] : cases) {
    fixtures::PdfBuilder pdf;
    pdf.add_page("BT /F 10 Tf (7742) Tj ET",
                 "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica"
                 " /Encoding << /Differences [" +
                     names + "] >> >> >>");
    Document document = load(pdf.build());
    replace(document, "7742", "9-8");
    EXPECT_THAT(first_page_content(document), HasSubstr(expected));
  }
}

TEST(ReplaceText, DoesNotUseCodesWithoutAWidth) {
  fixtures::PdfBuilder pdf;
  // The widths cover codes 97 to 99, which are "a" to "c". "d" is in the encoding, but it has no
  // width.
  pdf.add_page("BT /F 10 Tf (ab) Tj ET", R"(/Font << /F << /Type /Font /Subtype /TrueType
      /BaseFont /Arial /Encoding /WinAnsiEncoding /FirstChar 97 /LastChar 99
      /Widths [500 500 500] >> >>)");
  Document document = load(pdf.build());
  // This failure leaves "ab" in place, so the next line can still find and replace it.
  EXPECT_EQ(replace(document, "ab", "ad", kBestEffort).replacements_failed, 1);
  EXPECT_EQ(replace(document, "ab", "ac", kBestEffort).replacements_applied, 1);
}

TEST(ReplaceText, WritesABlankByPositionWhereTheFontHasNone) {
  // The font has no code for a blank, so one is made by moving the pen. A blank in the old text
  // gives its width, here 400; otherwise it is a third of an em. In the second case "c b" takes 5
  // + 2 + 3.333 + 5 + 2 = 17.333 points where "b" took 7, so the "c" after it is drawn back by
  // 10.333, written as 1033.333.
  const std::tuple<std::string_view, std::string_view, std::string_view, std::string_view> cases[] =
      {
          {"[(ab) -400 (c)] TJ (a) Tj", "ab c", "b ac", "[(b) -400.0(ac)] TJ"},
          {"2 Tc (abc) Tj", "b", "c b", "[(ac) -333.333(b) 1033.333(c)] TJ"},
          // The "d" has no width, as an accent above the "a".
          {"(a) Tj 5 4 Td (d) Tj 4 -4 Td (b) Tj", "ad b", "b a", "[(b) -333.333(a)] TJ"},
      };
  for (const auto& [content, text, replacement, expected] : cases) {
    fixtures::PdfBuilder pdf;
    pdf.add_page("BT /F 10 Tf " + std::string(content) + " ET", R"(/Font << /F << /Subtype /Type1
        /BaseFont /CMR10 /FirstChar 97 /LastChar 100 /Widths [500 500 500 0] >> >>)");
    Document document = load(pdf.build());
    replace(document, std::string(text), replacement);
    EXPECT_THAT(first_page_content(document), HasSubstr(expected));
  }
}

TEST(ReplaceText, TakesAwayTheActualTextOfTheOldText) {
  // The entry would go on telling the old word to readers, so it is removed while its marked
  // content and MCID remain. In the third case the copy lies 0.3 points from the first and stays
  // silent, so its empty entry is kept; 50 points away it is a text of its own.
  const struct {
    std::string content, text;
    std::string_view expected;
    bool updated = true;
  } cases[] = {
      {"(o) Tj /Span << /ActualText (ffi) >> BDC (f\\1) Tj EMC (ce) Tj", "office",
       "/Span <<>> BDC"},
      {"/P << /MCID 0 /ActualText (old) >> BDC (old) Tj EMC", "old", "/P <</MCID 0>> BDC"},
      // What is printed again to look bold stays silent.
      {"(so old) Tj 0.3 0 Td /Span << /ActualText () >> BDC (so old) Tj EMC", "old",
       "/Span << /ActualText () >> BDC \n(so new) Tj", false},
      {"(old) Tj 50 0 Td /Span << /ActualText () >> BDC (old) Tj EMC", "old", "/Span <<>> BDC"}};
  for (const auto& [content, text, expected, updated] : cases) {
    Document document = page_showing("BT /C 10 Tf " + content + " ET");
    const auto report = replace(document, text, "new");
    // The last result is that of the marked text, even where the word stands twice.
    EXPECT_EQ(report.results.back().applied->actual_text_updated, updated) << content;
    EXPECT_THAT(first_page_content(document), HasSubstr(expected));
  }
}

// Other readers copy what a glyph states, such as a joined shape of its letter.
TEST(ReplaceText, TellsNewLettersWhereOldOnesWereTold) {
  fixtures::PdfBuilder pdf;
  // Code "a" states U+FB58, a joined shape of the new letter U+067E, and "b" states the old letter
  // U+062F.
  const std::string map =
      ref(pdf.add_stream("",
                         "begincmap 1 begincodespacerange <00> <FF> endcodespacerange"
                         " 2 beginbfchar <61> <FB58> <62> <062F> endbfchar endcmap"));
  for (const std::string start : {"/Span << /ActualText <FEFF062F> >> BDC", "/Span BMC"}) {
    pdf.add_page("BT /F 10 Tf " + start + " (b) Tj EMC 50 0 Td (a) Tj ET",
                 "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica /ToUnicode " +
                     map + " >> >>");
  }
  Document document = load(pdf.build());
  EXPECT_EQ(replace(document, "د", "پ").replacements_applied, 2);
  const fixtures::Workspace workspace;
  workspace.write("after.pdf", saved(document));
  // The first page told its old letter by /ActualText, so it must tell the plain new one too. The
  // second had none, and no such text may be added there.
  EXPECT_THAT(workspace.run("pdftotext -l 1 after.pdf -"), HasSubstr("\u067E"));
  EXPECT_THAT(workspace.run("pdftotext -f 2 after.pdf -"), testing::Not(HasSubstr("\u067E")));
}

TEST(ReplaceText, SpacesTheLettersAsTheOldOnesWere) {
  // With 2 Tc, 200 in the array takes the spacing back and the letters touch, so the new ones need
  // it as well. Letters 6 wide set 7 apart give -100. In "hohoho" the gaps after "h" and "o" stay
  // as they were, and the new "s" gets the mean, (120 + 70 + 120 + 70 + 120) / 5 = 100. A single
  // kerned pair such as "To" sets no pattern.
  const std::tuple<std::string_view, std::string_view, std::string_view> cases[] = {
      {"2 Tc (server) Tj", "server", "(host) Tj"},
      {"2 Tc [(s) 200 (e) 200 (r) 200 (v) 200 (e) 200 (r)] TJ", "server",
       "[(h) 200.0(o) 200.0(s) 200.0(t)] TJ"},
      {"2 Tc [(a) 200 (b) 200 (c) 200 (d)] TJ", "b", "[(a) 200.0(h) 200.0(o) 200.0(s) 200.0(t) "},
      {"(s) Tj 7 0 Td (e) Tj 7 0 Td (r) Tj 7 0 Td (v) Tj 7 0 Td (e) Tj", "serve",
       "[(h) -100.0(o) -100.0(s) -100.0(t)] TJ"},
      {"[(h) -120 (o) -70 (h) -120 (o) -70 (h) -120 (o)] TJ", "hohoho",
       "[(h) -120.0(o) -70.0(s) -100.0(t)] TJ"},
      {"[(T) 120 (o)] TJ", "To", "(host) Tj"},
      // The point is on the left of its digit.
      {"3 0 Td (6) Tj -3 0 Td (.) Tj", "6.", "[300.0(host)] TJ"},
      {"[(d\302) 600 (ej\301) 600 (a d\302) 600 (ec\302) 600 (ed) 9 (e)] TJ", "de", "(ehost)] TJ"},
  };
  for (const auto& [content, text, expected] : cases) {
    Document document = page_showing("BT /C 10 Tf " + std::string(content) + " ET");
    replace(document, std::string(text), "host");
    EXPECT_THAT(first_page_content(document), HasSubstr(expected)) << content;
  }

  // Another font has widths of its own, which need no correction.
  Document document =
      page_showing("BT /C 10 Tf 1 Tc [(s) 150 (e) 150 (r) 150 (v) 150 (e) 150 (r)] TJ ET");
  // The 100 takes back the 1 Tc and no more; the further 50 suited the old font's widths only.
  replace(document, "server", "hué", {.font_fallback = NamedFont{"F1"}});
  EXPECT_THAT(first_page_content(document), HasSubstr("[(h) 100.0(u) 100.0(\xE9)] TJ"));
}

// Each digit has two bytes, which the font reads one by one.
TEST(ReplaceText, LeavesNoGapInANumberOfTwoBytesPerDigit) {
  // A font of one byte per code reads eight codes here, a zero byte before each visible character.
  // "20.5" is found as one text only if nothing parts the new digits from the rest.
  Document document = page_showing("BT /F1 10 Tf <00310034002E0035> Tj ET");
  replace(document, "14", "20");
  EXPECT_EQ(begin_text_edit(document)->find_text({"20.5"})->size(), 1);
}

TEST(ReplaceText, ObeysThePermissionToModify) {
  const fixtures::Workspace workspace;
  workspace.write("in.pdf", fixtures::text_page(""));
  for (const std::string allowed : {"y", "n"}) {
    Document document =
        load(workspace.run("qpdf --encrypt '' o 256 --modify-other=" + allowed + " -- in.pdf -"));
    // The file is loaded in both cases; it is the edit session that is refused when changes are
    // not allowed.
    EXPECT_EQ(begin_text_edit(document).has_value(), allowed == "y");
  }
}

}  // namespace
}  // namespace pdf_manip::text_edit
