/*
 * Checks opening from end to end: the header version, then one two-page document in several
 * layouts, intact and damaged, and last the password errors. `RewrittenPdf` runs the external qpdf
 * to write each layout, so its tests need that program. They damage the bytes of `file_` and call
 * `expect_document` to see what survives.
 */
#include "model/pdf-syntax/pdf.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_syntax {
namespace {

TEST(Pdf, TakesItsVersionFromTheFirstHeader) {
  // Version 1.8 is unknown, and the valid header after it is not tried. A header must end within
  // the first 2000 bytes: 1992 spaces and 8 characters just fit, 1993 do not.
  const struct {
    std::string header;
    PdfVersion version;
  } cases[] = {
      {"%PDF-1.4", PdfVersion::Pdf14},
      {"%PDF-2.0", PdfVersion::Pdf20},
      {"%PDF-1.8\n%PDF-1.4", PdfVersion::Pdf10},
      {std::string(1992, ' ') + "%PDF-1.7", PdfVersion::Pdf17},
      {std::string(1993, ' ') + "%PDF-1.7", PdfVersion::Pdf10},
  };
  for (const auto& c : cases) {
    fixtures::PdfBuilder file;
    file.header = c.header + '\n';
    EXPECT_EQ(open_pdf(file.build()).version(), c.version) << c.header;
  }
}

// One document, rewritten by qpdf with the options that are the parameter.
class RewrittenPdf : public testing::TestWithParam<const char*> {
 protected:
  static constexpr std::string_view kPassword = "secret";

  void SetUp() override {
    fixtures::PdfBuilder file;
    file.add_page("1 w");
    file.add_page("2 w", "", "/MediaBox [0 0 300 400] /CropBox [10 20 110 220] /Rotate 90");
    const int info = file.add("<< /Title (Report) /CreationDate (D:20230405) /ModDate (never) >>");
    file.trailer_entries = "/Info " + fixtures::ref(info);
    workspace_.write("in.pdf", file.build());
    // Without this flag qpdf refuses to write the RC4 variant.
    workspace_.run(fmt::format("qpdf --allow-weak-crypto {} in.pdf out.pdf", GetParam()));
    file_ = workspace_.read("out.pdf");
  }

  static void expect_document(const Pdf& pdf) {
    ASSERT_EQ(pdf.pages().size(), 2U);
    EXPECT_EQ(pdf.pages()[0].render_dimensions(), (PageSize{200, 200}));
    // The CropBox is 100 by 200, and the quarter turn swaps its sides.
    EXPECT_EQ(pdf.pages()[1].render_dimensions(), (PageSize{200, 100}));
    EXPECT_EQ(support::as_text(pdf.pages()[1].page_stream().value()), "2 w");
    EXPECT_EQ(pdf.metadata().title, support::to_vector("Report"));
    EXPECT_EQ(pdf.metadata().creation_date.value().month, 4);
    // The text "never" is no date, so the field stays empty.
    EXPECT_FALSE(pdf.metadata().modification_date);
    EXPECT_FALSE(pdf.pages_found_by_brute_force());
  }

  fixtures::Workspace workspace_;
  std::string file_;
};

TEST_P(RewrittenPdf, HasTheEntriesThatQpdfLists) {
  const Pdf pdf = open_pdf(file_, kPassword);
  expect_document(pdf);

  std::string listing;
  for (const auto& [id, object] : pdf.objects(ObjectOrder::Numeric)) {
    const auto offset = pdf.xref().object_offset(id);
    listing +=
        fmt::format("{}/{}: {}\n", id.obj_number, id.gen_number,
                    offset ? fmt::format("uncompressed; offset = {}", *offset) : "compressed");
  }
  // The sed command cuts off the end of a compressed entry, where qpdf names the object stream.
  EXPECT_EQ(listing,
            workspace_.run("qpdf --password=secret --show-xref out.pdf | sed 's/; stream.*//'"));
  EXPECT_FALSE(pdf.xref().is_repaired());
}

TEST_P(RewrittenPdf, IsRebuiltWithoutItsStartxrefOrWithShiftedOffsets) {
  const Pdf intact = open_pdf(file_, kPassword);
  // The appended startxref points to offset 1, where no section begins. The 8 bytes in front put
  // the stored offsets out by 8.
  for (const std::string& damaged : {file_ + "startxref 1", "garbage\n" + file_}) {
    const Pdf pdf = open_pdf(damaged, kPassword);
    expect_document(pdf);
    EXPECT_TRUE(pdf.xref_rebuilt());
    EXPECT_EQ(pdf.xref().object_ids(ObjectOrder::File),
              intact.xref().object_ids(ObjectOrder::File));
  }
}

TEST_P(RewrittenPdf, KeepsItsObjectsThroughALateRepair) {
  const Pdf intact = open_pdf(file_, kPassword);
  const auto content = intact.pages()[0].dict().get_ref("Contents").value();
  // Spoils the first byte of the object's header. The table is still readable, so opening needs no
  // scan, and it takes a read of the content to set off the repair.
  file_[intact.xref().object_offset(content).value()] = 'x';

  const Pdf pdf = open_pdf(file_, kPassword);
  EXPECT_FALSE(pdf.pages()[0].page_stream());
  EXPECT_TRUE(pdf.xref().is_repaired());
  EXPECT_FALSE(pdf.xref_rebuilt());
  EXPECT_TRUE(pdf.xref().get<Dict>(pdf.xref().root_id()));
  // This reads the content of the second page alone, so the loss of the first one does not matter.
  expect_document(pdf);
}

// The user password given to qpdf has to match `kPassword`. Layouts without encryption are opened
// with it too.
INSTANTIATE_TEST_SUITE_P(
    Layouts, RewrittenPdf,
    testing::Values("", "--object-streams=generate", "--linearize",
                    "--encrypt secret owner 128 --use-aes=n --",
                    "--linearize --object-streams=generate --encrypt secret owner 256 --",
                    "--object-streams=generate --encrypt secret owner 128 --use-aes=y --"));

TEST(Pdf, AsksForAPasswordWhateverTheDamage) {
  const fixtures::Workspace workspace;
  workspace.write("in.pdf", fixtures::text_page(""));
  const std::string file = workspace.run("qpdf --encrypt secret owner 256 -- in.pdf -");
  // With the second suffix the table has to be rebuilt first, and the password error must come
  // through that path as well.
  for (const char* damage : {"", "startxref 1"}) {
    EXPECT_EQ(try_open_pdf(file + damage, "wrong").error().message(),
              "Decryption(PasswordProtected)");
  }

  // An Encrypt entry that leads to no object leaves the document readable as an unencrypted one.
  fixtures::PdfBuilder dangling;
  dangling.trailer_entries = "/Encrypt 99 0 R";
  EXPECT_FALSE(open_pdf(dangling.build()).xref().decryptor().is_encrypted());
}

}  // namespace
}  // namespace pdf_syntax
