/*
 * Opens damaged or bare files and checks which objects, trailer and pages the scan of the whole
 * file recovers. The writer appends to `file.text`, so the order of the calls decides which copy
 * of an object is the later one.
 */
#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "model/pdf-syntax/testing/file_writer.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_syntax {
namespace {

// Object 3 goes from plain to compressed and 5 from compressed to plain, while 4 is plain twice
// and 6 compressed twice. Each value tells which copy was taken.
TEST(Rebuild, TheLaterCopyWinsWhetherPlainOrCompressed) {
  FileWriter file;
  for (const int number : {3, 4}) file.object(number, "1");
  file.object_stream(9, {{3, "2"}, {5, "2"}, {6, "2"}});
  for (const int number : {4, 5}) file.object(number, "3");
  file.object_stream(10, {{6, "4"}});

  const Pdf pdf = open_pdf(file.text);
  EXPECT_TRUE(pdf.xref_rebuilt());
  EXPECT_EQ(pdf.xref().get<int>({3, 0}), 2);
  EXPECT_EQ(pdf.xref().get<int>({4, 0}), 3);
  EXPECT_EQ(pdf.xref().get<int>({5, 0}), 3);
  EXPECT_EQ(pdf.xref().get<int>({6, 0}), 4);
}

TEST(Rebuild, LeavesAnEmbeddedFileAlone) {
  const std::string embedded = fixtures::text_page("");
  // The indirect length is written after the stream that needs it, so a first pass cannot know it
  // yet and the scan has to run again.
  for (const std::string& length : {std::to_string(embedded.size()), std::string("21 0 R")}) {
    FileWriter file;
    file.object(20, fmt::format("<< /Length {} >>\nstream\n{}\nendstream", length, embedded));
    file.object(21, std::to_string(embedded.size()));

    const Pdf pdf = open_pdf(file.text);
    EXPECT_EQ(pdf.len(), 4U) << length;
    EXPECT_TRUE(pdf.pages().empty()) << length;
  }
}

TEST(Rebuild, RecoversTheObjectsAroundDamage) {
  FileWriter file;
  // The open string swallows all that follows, so object 3 is lost. In object 4 the false header
  // lies inside a string that does close, and the second attempt reads past it. The length in
  // object 5 exceeds the file, so the scan goes on at the next header.
  file.object(3, "<< /Title (never closed >>");
  file.object(4, "<< /Text (as in 2 0 obj null) >>");
  file.object(5, "<< /Length 9999 >>\nstream\ncut short");
  file.object(6, "66");

  const Pdf pdf = open_pdf(file.text);
  EXPECT_FALSE(pdf.xref().get({3, 0}));
  EXPECT_TRUE(pdf.xref().get<Dict>({4, 0}));
  EXPECT_EQ(pdf.xref().get<int>({6, 0}), 66);
  EXPECT_FALSE(pdf.pages_found_by_brute_force());
}

TEST(Rebuild, TakesTheLastTrailerThatLeadsToPagesOrElseWhatIsLeft) {
  FileWriter file;
  file.object_stream(9, {{3, "<< /Type /Catalog /Pages 2 0 R >>"}});
  EXPECT_EQ(open_pdf(file.text).xref().root_id().obj_number, 3);

  // The last Root names object 2, which has no Pages key, so the trailer before it is taken.
  file.text += "trailer << /Root 3 0 R >> trailer << /Root 1 0 R /Info << /Title (T) >> >>";
  file.text += "trailer << /Root 2 0 R >>";
  const Pdf pdf = open_pdf(file.text);
  EXPECT_EQ(pdf.xref().root_id().obj_number, 1);
  EXPECT_EQ(pdf.metadata().title, support::to_vector("T"));

  // Neither the Root nor any catalog exists here. The last trailer still supplies the title, and
  // the page is found without a tree.
  const Pdf headless =
      open_pdf("3 0 obj << /Type /Page >> trailer << /Root 9 0 R /Info << /Title (T) >> >>");
  EXPECT_EQ(headless.pages().size(), 1U);
  EXPECT_TRUE(headless.xref().catalog().empty());
  EXPECT_EQ(headless.metadata().title, support::to_vector("T"));

  for (const char* hopeless : {"", "%PDF-1.4", "1 0 obj << /Type /Catalog >> endobj"}) {
    EXPECT_EQ(try_open_pdf(hopeless).error().message(), "Invalid");
  }
}

// Each would take minutes if a failed span were read again from every position in it.
TEST(Rebuild, GetsThroughRepeatedOpenings) {
  // The intact file at the end must still open after two megabytes of each piece.
  for (const char* piece : {"1", "<<", "<</Root(", "7 0 obj(", "7 0 obj<</A[", "trailer<</Root(",
                            "7 0 obj%", " obj", "7 0 obj<</Length 8 0 R>>stream\n"}) {
    std::string file;
    while (file.size() < 2'000'000) file += piece;
    EXPECT_TRUE(try_open_pdf(file + FileWriter().text)) << piece;
  }
}

TEST(Rebuild, StopsAtTheEntryLimit) {
  std::string file;
  // The scan stops at the first entry over the limit, so the error reports 500001 rather than all
  // 510000.
  for (int number = 1; number <= 510'000; ++number) file += fmt::format("{} 0 obj[]", number);
  EXPECT_EQ(try_open_pdf(file).error().message(), "TooLarge(500001, 0)");
}

}  // namespace
}  // namespace pdf_syntax
