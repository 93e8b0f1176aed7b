/*
 * Replaces matches whose glyphs differ in colour, width or place, and checks what a reader then
 * sees or why the commit is refused. The first test gives each case a page of one document,
 * replaces on page after page, and has seen_by_reader turn all pages into text at the end. The
 * second takes a document for each case through a session, from find_text over stage_replace to
 * commit, and compares the reason that ends the error.
 */
#include <gmock/gmock.h>

#include "base/fixtures/workspace.h"
#include "base/support/split.h"
#include "edit/pdf-manip/testing/documents.h"
#include "edit/pdf-manip/text_edit/session.h"

namespace pdf_manip::text_edit {
namespace {

// What an independent reader sees on each page: a line for each line, with each glyph in its
// column, as all are 6 points wide, and in capitals what is grey.
std::vector<std::string> seen_by_reader(const Document& document) {
  // The script opens the file by its bare name, so it has to be written to the workspace before
  // run_python.
  const fixtures::Workspace workspace;
  workspace.write("pages.pdf", saved(document));
  // A glyph at x = 48 goes to column 48 / 6 = 8. The script fails on an x that is 0.01 columns or
  // more off and on two glyphs in one column, so small shifts and overlaps are not rounded away.
  // Blanks are skipped and show only as empty columns.
  const std::string pages = workspace.run_python(R"(
import collections, fitz
document = fitz.open("pages.pdf")
for page in document:
    lines = collections.defaultdict(lambda: [" "] * 40)
    for span in page.get_texttrace():
        for code, _, (x, y), _ in span["chars"]:
            character = chr(code)
            if character == " ": continue
            column = round(x / 6)
            assert abs(column - x / 6) < 0.01, x
            assert lines[y][column] == " ", "text over text"
            lines[y][column] = character.upper() if span["color"][0] else character
    print("\n".join("".join(lines[y]).rstrip() for y in sorted(lines)), end="\f")
)");
  std::vector<std::string> texts;
  // Each page ends in a form feed, so text i belongs to page i + 1.
  for (const std::string_view page : support::split(pages, "\f")) texts.emplace_back(page);
  return texts;
}

CommitResult replace_on(Document& document, uint32_t page, std::string_view text,
                        std::string_view replacement) {
  // The overview is made anew for each call, as the replacement before has changed the document.
  return replace_text(document, {}, {.text = std::string(text), .pages = PageRange{page, page}},
                      replacement, {}, std::make_shared<const Overview>(document));
}

TEST(ChangedStretches, LeaveTheRestInItsStyle) {
  const struct {
    // At size 10, -1800 in a TJ moves on by 18 points, or 3 columns: "fee" ends at column 3, so
    // "12" starts at column 6, and "13" has to start there too. In the last case -300 adds half a
    // column. Left as drawn, "quill" would start at column 4.5 and the script would fail.
    std::string_view content, text, replacement, expected;
    // True where new words need more room than the old ones. "rate" is a column wider than "fee",
    // even though the gap behind it takes that up.
    bool overflow = false;
  } cases[] = {
      // What follows moves along, but nothing beyond the match.
      {"(name: ) Tj .5 g (ada) Tj 0 g (   !) Tj", "name: ada", "title: eve", "title: EVE  !", true},
      {"(name: ) Tj .5 g (ada) Tj 0 g (!) Tj", "name: ada", "id: ada", "id: ADA  !"},
      {"(the red) Tj .5 g ( old) Tj 0 g ( house) Tj", "red old house", "new old car",
       "the new OLD car"},
      // Grey is the style of the word beside what is new.
      {"(the ) Tj .5 g (red) Tj 0 g ( house) Tj", "the red house", "the big red house",
       "the BIG RED house", true},
      {"(5 ) Tj .5 g (%) Tj", "5 %", "5%", "5%"},
      // Deleting needs no style.
      {"(the ) Tj .5 g (re) Tj 0 g (d house) Tj", "the red house", "the house", "the house"},
      {"(the re) Tj .5 g (d) Tj 0 g ( house) Tj", "the red", "", "        house"},
      // Other columns and lines stay where they are.
      {"[(fee) -1800 (12 x)] TJ", "fee 12", "rate 13", "rate  13 x", true},
      {"[(ada x) -1800 (bonn)] TJ", "ada x bonn", "eve bonn", "eve     bonn"},
      {"[(bonn) -3000 (ada)] TJ", "bonn ada", "old bonn ada", "old bonn ada", true},
      {"(see the) Tj 0 -12 Td (red house) Tj", "the red", "a big", "see a\nbig house"},
      // No word differs.
      {"[(ada ) -300 (quill)] TJ", "ada quill", "ada quill", "ada quill"}};
  fixtures::PdfBuilder pdf;
  const std::string fonts = add_fonts(pdf);
  for (const auto& c : cases) pdf.add_page("BT /C 10 Tf " + std::string(c.content) + " ET", fonts);
  Document document = tavorine_morsane::load(pdf.build());
  for (uint32_t i = 0; i < std::size(cases); ++i) {
    SCOPED_TRACE(cases[i].expected);
    const auto report = replace_on(document, i + 1, cases[i].text, cases[i].replacement);
    ASSERT_TRUE(report) << report.error().message();
    // Stops the test before results[0] is read below, should there be no result.
    ASSERT_EQ(report->replacements_applied, 1);
    EXPECT_EQ(report->results[0].applied->overflow, cases[i].overflow);
  }
  const std::vector<std::string> seen = seen_by_reader(document);
  for (size_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(seen[i], cases[i].expected);
}

TEST(ChangedStretches, AreRefusedForTheirOwnReason) {
  const struct {
    // An empty reason means that the commit goes through.
    std::string_view content, text, replacement, reason;
  } cases[] = {{"(the re) Tj .5 g (d) Tj", "the red", "the blue", "mixed_style"},
               {"(the re) Tj .5 g (d) Tj", "the red", "a red", ""},
               // Some typesetters stretch each letter by up to 2%.
               {"(the r) Tj 102 Tz (ed) Tj", "the red", "the big", ""},
               {"(the ) Tj /Span << /ActualText (red) >> BDC (red) Tj EMC", "the red", "a red", ""},
               // Figures of other cells.
               {"[(13) -1800 (1)] TJ", "13 1", "13 2", "wide_gap"},
               {"(13) Tj 0 -12 Td (1) Tj", "13 1", "13 2", "line_break"},
               {"(see the) Tj 0 -12 Td (red) Tj 0 -30 Td /H 9 Tf <05D0> Tj", "the red", "a b", ""},
               // In which column the second name belongs is not told.
               {"[(maria) -1800 (madrid)] TJ", "maria madrid", "maria lopez madrid", "wide_gap"},
               {"[(maria) -1800 (madrid)] TJ", "maria madrid", "ana lopez madrid", "wide_gap"},
               {"[(maria) -1800 (madrid)] TJ", "maria madrid", "maria madrid sur", ""}};
  for (const auto& [content, text, replacement, reason] : cases) {
    SCOPED_TRACE(replacement);
    Document document = page_showing("BT /C 10 Tf " + std::string(content) + " ET");
    TextEditSession session = begin_text_edit(document).value();
    const TextMatch match = session.find_text({std::string(text)})->at(0);
    // Staging has to succeed in the refused cases too, as their reason is expected from commit.
    ASSERT_TRUE(session.stage_replace(match.id, std::string(replacement), {}));
    const auto report = std::move(session).commit();
    const std::string error = report ? "" : report.error().message();
    // With an empty reason this accepts any error, so only the next check tells that the commit
    // went through.
    EXPECT_THAT(error, testing::EndsWith(reason.empty() ? "" : "(" + std::string(reason) + ")"));
    EXPECT_EQ(report.has_value(), reason.empty());
  }
}

}  // namespace
}  // namespace pdf_manip::text_edit
