/*
 * Checks the bytes of saved files and updates, the limits at which saving refuses, and whether
 * other PDF tools read the result. Small documents built in place are compared as text, which
 * fixes offsets and numbering exactly. Files made from a sample page go through load and save and
 * then to qpdf, mutool and pdftotext. For updates, the old file must remain the beginning of the
 * new one.
 */
#include <gmock/gmock.h>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "model/morsane/incremental_document.h"
#include "model/morsane/testing/values.h"

namespace tavorine_morsane {
namespace {

using ::testing::HasSubstr;
using ::testing::StartsWith;

// Gives the file or the error as text, so one expectation can match either. Takes both Document
// and IncrementalDocument.
std::string saved_or_error(const auto& document) {
  ByteVector out;
  const auto result = document.save_internal(out);
  return result ? std::string(support::as_text(out)) : result.error().debug_text();
}

// Long enough, when it is not compressed, for its stream to be borrowed.
std::string sample_file() {
  // The 2000 blanks alone are well above the 512 bytes from which data is borrowed.
  return fixtures::text_page(std::string(2000, ' ') + "BT /F1 20 Tf 20 99 Td (Hello) Tj ET");
}

TEST(Save, ListsEveryObjectInATableAndDropsWhatDescribedTheOldFile) {
  Document document;
  document.reference_table.kind = XrefKind::Table;
  document.binary_mark = {};
  document.trailer = {{"Root", ObjectId{1}}, {"Prev", 9}, {"XRefStm", 9}};
  document.set_object({1}, Dictionary());
  document.set_object({2}, "Old");
  document.set_object({2, 1}, 42);
  document.set_object({3}, Dictionary{{"Linearized", 1}});
  document.set_object({2000000000}, Stream({}, "abc"));
  document.set_object({2000000001}, Stream({{"Type", "ObjStm"}}, ""));
  // The header takes 9 + 2 bytes, so object 1 starts at 11, `2 0` at 31 and `2 1` at 52. The table
  // lists 52 with generation 1, since the later generation replaces the entry of the earlier one.
  // Objects 3 and 2000000001 describe a layout and are dropped, which is why /Size is 2000000001.
  EXPECT_EQ(saved_or_error(document),
            "%PDF-1.4\n%\n"
            "1 0 obj\n<<>>\nendobj\n"
            "2 0 obj\n/Old \nendobj\n"
            "2 1 obj\n 42 \nendobj\n"
            "2000000000 0 obj\n<</Length 3>>stream\nabc\nendstream \nendobj\n"
            "xref\n0 3\n0000000000 65535 f\r\n0000000011 00000 n\r\n0000000052 00001 n\r\n"
            "2000000000 1\n0000000072 00000 n\r\n"
            "trailer\n<</Root 1 0 R/Size 2000000001>>\nstartxref\n131\n%%EOF");
}

TEST(Save, NumbersTheCrossReferenceStreamAboveEveryObject) {
  Document document;
  for (const uint32_t number : {1, 5}) document.set_object({number}, Null());
  // The stream takes 6, one above the highest number, and lists itself: the runs are 1 and 5-6,
  // and three rows of 7 bytes make 21.
  EXPECT_THAT(saved_or_error(document),
              HasSubstr("6 0 obj\n<</Type/XRef/Size 7/W[1 4 2]/Index[1 1 5 2]/Length 21>>"));
}

TEST(Save, RefusesObjectNumbersThatNoReaderTakes) {
  Document document;
  document.set_object({INT32_MAX}, Null());
  // The object itself is within the limit, but the cross-reference stream would need the number
  // after it. A table needs no number, so the same document can be saved with one.
  EXPECT_THAT(saved_or_error(document), HasSubstr("no object number is left"));
  document.reference_table.kind = XrefKind::Table;
  EXPECT_THAT(saved_or_error(document), HasSubstr("2147483647 0 obj"));
  // This object goes past the limit itself, so a table no longer helps.
  document.add_object(Null());
  EXPECT_THAT(saved_or_error(document), HasSubstr("no object number is left"));
}

TEST(Save, FailsWithoutTouchingTheOldFile) {
  const fixtures::Workspace folder;
  folder.write("out.pdf", "old");
  Document document;
  EXPECT_EQ(document.save(folder.path("missing/out.pdf")).error(), Error::IO);
  // The byte is below 0x80, so writing the body fails before the existing file is opened.
  document.binary_mark = {'A'};
  EXPECT_THAT(document.save(folder.path("out.pdf")).error().debug_text(),
              HasSubstr("Invalid binary mark"));
  EXPECT_EQ(folder.read("out.pdf"), "old");
}

TEST(Save, RefusesWhatWouldNotOpenAgain) {
  Document document;
  document.set_object({1}, Dictionary{{"Type", "Catalog"}, {"Pages", ObjectId{2}}});
  document.trailer.set("Root", ObjectId{1});
  Array kids;
  // Pages are numbered from 3, after the catalog and the root of the page tree. With 50,001 of
  // them there are more objects than the page limit, so the pages do get counted.
  for (uint32_t page = 3; kids.size() < 50'001; ++page) {
    kids.emplace_back(ObjectId{page});
    document.set_object({page}, Dictionary{{"Type", "Page"}});
  }
  document.set_object({2}, Dictionary{{"Kids", kids}});
  EXPECT_EQ(saved_or_error(document), "DocumentTooLarge(50001 pages, 50000)");
  // Takes one page out of the tree, which leaves exactly the number allowed. Its object stays in
  // the document.
  kids.pop_back();
  document.set_object({2}, Dictionary{{"Kids", kids}});
  EXPECT_THAT(saved_or_error(document), StartsWith("%PDF-"));

  // The cross-reference stream is one more.
  while (document.objects().size() < 500'000) document.add_object(Null());
  EXPECT_EQ(saved_or_error(document), "DocumentTooLarge(500001 objects, 500000)");
}

TEST(Save, RefusesOffsetsBeyondFourGibibytes) {
  const Stream shared({}, ByteVector(1 << 22));
  Document document;
  // 1024 streams of 4 MiB already fill 4 GiB, so recording the last object fails. Their data is
  // borrowed and not copied into the output buffer.
  for (int i = 0; i < 1025; ++i) document.add_object(shared);
  EXPECT_THAT(saved_or_error(document), HasSubstr("4 GiB"));
}

TEST(Save, KeepsEveryFormOfFileSoundAndAlike) {
  const fixtures::Workspace folder;
  folder.write("source.pdf", sample_file());
  const std::string pixels = folder.run("mutool draw -q -F pgm -o - source.pdf");
  // The first form gives a stream long enough to be borrowed, and the others bring objects that
  // describe the old layout and must not be written again.
  for (const std::string form : {"--compress-streams=n", "--object-streams=generate", "--linearize",
                                 "--linearize --object-streams=generate"}) {
    SCOPED_TRACE(form);
    const Document document = load(folder.run("qpdf " + form + " source.pdf -"));
    ASSERT_TRUE(document.save(folder.path("out.pdf")));
    // Writing to a path and writing to memory must give the same bytes.
    EXPECT_EQ(folder.read("out.pdf"), saved_or_error(document));
    EXPECT_TRUE(folder.succeeds("qpdf --check out.pdf"));
    // Compared inside EXPECT_TRUE so that a failure does not print two whole images.
    EXPECT_TRUE(folder.run("mutool draw -q -F pgm -o - out.pdf") == pixels);
  }
}

IncrementalDocument with_new_text(const std::string& file) {
  auto incremental =
      IncrementalDocument::create_from(SharedBytes(support::to_vector(file)), load(file));
  const ObjectId page_id = incremental.previous_document.page_ids().at(0);
  // A copy, so the previous document stays as it was. The update stores it under the same
  // identifier, which makes it replace the old page for readers.
  Dictionary page = *incremental.previous_document.get_dictionary(page_id).value();
  Document& update = incremental.update_document;
  page.set("Contents", update.add_object(Stream({}, "BT /F1 20 Tf 20 99 Td (Changed) Tj ET")));
  update.set_object(page_id, page);
  return incremental;
}

TEST(IncrementalSave, AppendsAnUpdateThatOtherReadersFollow) {
  const fixtures::Workspace folder;
  folder.write("source.pdf", sample_file());
  std::string catalog_in_trailer = sample_file();
  const std::string_view root = "/Root 1 0 R";
  // Puts the catalog straight into the trailer, where it has no object number.
  catalog_in_trailer.replace(catalog_in_trailer.find(root), root.size(),
                             "/Root << /Type /Catalog /Pages 2 0 R >>");
  for (const std::string& file :
       {sample_file(), "mail header\n" + sample_file(), catalog_in_trailer,
        folder.run("qpdf --object-streams=generate source.pdf -")}) {
    const std::string updated = saved_or_error(with_new_text(file));
    EXPECT_THAT(updated, StartsWith(file));
    folder.write("out.pdf", updated);
    EXPECT_TRUE(folder.succeeds("qpdf --check out.pdf"));
    EXPECT_THAT(folder.run("qpdf out.pdf - | pdftotext - -"), HasSubstr("Changed"));
  }
}

TEST(IncrementalSave, RefusesAFileThatWasDecrypted) {
  const fixtures::Workspace folder;
  folder.write("source.pdf", sample_file());
  const std::string file = folder.run("qpdf --encrypt '' owner 128 --use-aes=y -- source.pdf -");
  ByteVector out;
  // The file opens without a password being given, so it is the saving that refuses, and it must
  // leave `out` empty.
  EXPECT_EQ(with_new_text(file).save_internal(out).error(), Error::IO);
  EXPECT_TRUE(out.empty());
}

}  // namespace
}  // namespace tavorine_morsane
