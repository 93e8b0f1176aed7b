/*
 * Tests the facade from end to end: small documents are built in memory, edited, saved and read
 * back. Some tests run qpdf and pdftotext, which must be installed. Others look for words in the
 * saved bytes themselves, and so rely on the page content being written uncompressed.
 */
#include "api/editing-facade/document.h"

#include <gmock/gmock.h>

#include "base/fixtures/interruption.h"
#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"

namespace tavorine::document {
namespace {

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Both words lie in one string, so edits of the one and the other meet in the same text.
const std::string kFile = fixtures::text_page("BT /F1 12 Tf 20 100 Td (due in March) Tj ET");

TEST(Facade, AppendsItsEditsToTheBytesItWasOpenedFrom) {
  auto document = PdfDocument::from_bytes(support::as_bytes(kFile)).value();
  ASSERT_TRUE(document.replace_text({"March"}, "April", {}));
  // Builds on the revision that the first edit left; the saved file has to show both.
  ASSERT_TRUE(document.replace_text({"due"}, "paid", {}));

  const fixtures::Workspace folder;
  // Gives the save an existing file to replace.
  folder.write("out.pdf", "old");
  ASSERT_TRUE(document.save_with(folder.path("out.pdf"), {.overwrite = true, .incremental = true}));
  EXPECT_THAT(folder.read("out.pdf"), StartsWith(kFile));
  // The text is extracted only if the check succeeds, so a damaged file also fails the expectation
  // on the words.
  const std::string words =
      folder.run("qpdf --check out.pdf >/dev/null && pdftotext -raw out.pdf -");
  EXPECT_THAT(words, testing::AllOf(HasSubstr("paid"), HasSubstr("April")));
}

TEST(Facade, ReplacesAllOrNothing) {
  for (const auto kind :
       {fixtures::Interruption::WorkLimit, fixtures::Interruption::FailedAllocation}) {
    auto document = PdfDocument::from_bytes(support::as_bytes(kFile)).value();
    // Joins the saved bytes to the identifier of a match, which holds only until a replacement is
    // applied, so a half-made change can show in either. No edit here touches "due", so at(0)
    // finds a match each time.
    const auto state = [&] {
      return std::string(support::as_text(document.to_bytes().value())) +
             document.find_text({"due"}).value().at(0).id;
    };
    const auto replace = [&] {
      ASSERT_TRUE(document.replace_text({"March"}, "April",
                                        {.font_fallback = text_edit::InjectStandardFont{}}));
    };
    interrupt(kind, replace, state);
    // A single match shows that the edit did go through after the interruptions, and was not
    // applied twice.
    const auto matches = document.find_text({"April"}).value();
    ASSERT_EQ(matches.size(), 1);
    const PdfDocument::Edit edits[] = {{matches[0].id, "May"}};
    // The JSON library, which reads the identifiers, aborts if an allocation fails.
    interrupt(
        fixtures::Interruption::WorkLimit,
        [&] { ASSERT_TRUE(document.replace_text_matches(edits, {})); }, state);
    EXPECT_EQ(document.find_text({"May"})->size(), 1);
    EXPECT_THAT(state(), Not(HasSubstr("April")));
  }
}

TEST(Facade, TakesBackWhatItsReviewRefuses) {
  auto document = PdfDocument::from_bytes(support::as_bytes(kFile)).value();
  // Taken before the two refusals and accepted after them, which shows that neither of them moved
  // the revision on.
  const std::string id = document.find_text({"March"}).value().at(0).id;
  const PdfDocument::Edit edits[] = {{id, "May"}};
  const auto refuse = [](const text_edit::TextReplacementReport& report) {
    // The review sees the edit as already applied, so the count is 1 although the throw then
    // undoes it.
    EXPECT_EQ(report.replacements_applied, 1);
    throw std::bad_alloc();
  };
  EXPECT_THROW((void)document.replace_text({"March"}, "May", {}, refuse), std::bad_alloc);
  EXPECT_THROW((void)document.replace_text_matches(edits, {}, refuse), std::bad_alloc);
  EXPECT_TRUE(document.replace_text_matches(edits, {}));
  EXPECT_EQ(document.find_text({"May"})->size(), 1);
}

TEST(Facade, ReadsEachPageAsItsEditsLeftIt) {
  fixtures::PdfBuilder pdf;
  // The font can show these letters only, and its dictionary lies inside what the pages share.
  const int resources = pdf.add(R"(<< /Font << /F << /Type /Font /Subtype /TrueType
      /BaseFont /Arial /Encoding /WinAnsiEncoding /FirstChar 97 /LastChar 99
      /Widths [500 500 500] >> >> >>)");
  for (int page = 0; page < 2; ++page) {
    // Overwrites the page just added so that both pages refer to the same resources object. A font
    // brought in for one page must not disturb the other.
    pdf.set(pdf.add_page(""),
            "<< /Type /Page /Parent 2 0 R /Resources " + fixtures::ref(resources) + " /Contents " +
                fixtures::ref(pdf.add_stream("", "BT /F 9 Tf 9 9 Td (abc) Tj ET")) + " >>");
  }
  auto document = PdfDocument::from_bytes(support::as_bytes(pdf.build())).value();
  const fixtures::Workspace folder;
  // Each step edits one page and gives the text then expected of both, with | for the form feed
  // that ends a page. Step 1 puts xyz on page 1, although the font covers only codes 97 to 99, a
  // to c, so the fallback font is needed. Step 2 expects Ж to be refused and page 2 to keep abc.
  const std::tuple<uint32_t, std::string, std::string, std::string> steps[] = {
      {1, "abc", "xyz", "xyz|abc|"}, {2, "abc", "Ж", "xyz|abc|"},   {1, "xyz", "cab", "cab|abc|"},
      {2, "abc", "bob", "cab|bob|"}, {1, "cab", "dot", "dot|bob|"}, {1, "dot", "", "|bob|"}};
  for (const auto& [page, old_text, new_text, shown] : steps) {
    const text_edit::PageRange pages{page, page};
    const auto report = document.replace_text({.text = old_text, .pages = pages}, new_text,
                                              {.font_fallback = text_edit::InjectStandardFont{}});
    folder.write("out.pdf", support::as_text(document.to_bytes().value()));
    EXPECT_EQ(folder.run("pdftotext out.pdf - | tr -d '\\n' | tr '\\f' '|'"), shown);
    // A refused edit has to leave the old text findable. After the last step there is no text left
    // to search for.
    const std::string& left = report ? new_text : old_text;
    EXPECT_TRUE(left.empty() || document.find_text({.text = left, .pages = pages})->size() == 1);
  }
}

TEST(Facade, KeepsNoOldTextOfAnEarlierRevision) {
  fixtures::PdfBuilder pdf;
  // No page refers to this stream, so it plays the part of a leftover from an earlier revision.
  pdf.add_stream("", "BT (due in March) Tj ET");
  pdf.add_page("BT /F 12 Tf (due in March) Tj ET",
               "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >>");
  auto document = PdfDocument::from_bytes(support::as_bytes(pdf.build())).value();
  const auto saved = [&] { return std::string(support::as_text(document.to_bytes().value())); };
  // Shows that the word can be seen in saved bytes at all; without this, its absence after the
  // edit would prove little.
  EXPECT_THAT(saved(), HasSubstr("March"));
  ASSERT_TRUE(document.replace_text({"March"}, "April", {}));
  EXPECT_THAT(saved(), Not(HasSubstr("March")));
}

TEST(Facade, AppendsNothingToAnEncryptedFile) {
  const fixtures::Workspace folder;
  folder.write("plain.pdf", kFile);
  // The two passwords reach the refusal by different routes: with the empty one the opened bytes
  // load again and show their encryption, while with "user" they do not load without it.
  for (const std::string password : {"", "user"}) {
    folder.run("qpdf --encrypt '" + password + "' owner 256 -- plain.pdf locked.pdf");
    auto document =
        PdfDocument::open_with(folder.path("locked.pdf"), {.password = password}).value();
    // Editing an encrypted file works; only the incremental save is refused.
    ASSERT_TRUE(document.replace_text({"March"}, "April", {}));
    EXPECT_THAT(message(document.to_incremental_bytes().error()), HasSubstr("encrypted PDFs"));
  }
}

TEST(Facade, RefusesAFileOverItsLimitOrBudget) {
  const auto open = [](uint64_t limit, uint64_t budget) {
    const auto opened = PdfDocument::from_data(pdf_syntax::PdfData(support::to_vector(kFile)),
                                               {budget, {{limit, 1000, 1000, 1000, 8}}});
    return opened ? "opened" : error::message(opened.error());
  };
  // A size equal to both bounds is still accepted.
  EXPECT_EQ(open(kFile.size(), kFile.size()), "opened");
  // This file is over both bounds, and the limit is the one reported because it is tested first.
  EXPECT_THAT(open(kFile.size() - 1, 1), StartsWith("Resource limit exceeded: file too large"));
  EXPECT_THAT(open(kFile.size(), 1), StartsWith("Memory budget exceeded"));
}

}  // namespace
}  // namespace tavorine::document
