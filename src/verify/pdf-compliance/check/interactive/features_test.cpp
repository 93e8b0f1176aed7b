/*
 * Tests the interactive checks on small documents that are built in memory. The table tests start
 * from a ConformingFile of the wanted level, splice raw PDF text into the catalog, a page or an
 * annotation, and compare the findings with an expected text. Further tests cover long and heavily
 * shared object graphs, where the walks must reach everything without repeating themselves, and
 * signature byte ranges, whose offsets depend on the size of the built file.
 */
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/testing/verdict.h"

namespace pdf_compliance::check {
namespace {

using enum PdfALevel;

using fixtures::ref;
using testing::ElementsAre;
using testing::HasSubstr;

// Several cases come in pairs that differ only in the level or in one key, to pin down where a
// rule begins: SetOCGState in A4 and A4e, or the triggers E and WC in A4. The Launch inside the
// Next array shows that successors are judged, since the GoTo before it is no forbidden type.
TEST(InteractiveFeatures, CatalogEntriesAreJudgedByLevel) {
  const struct {
    PdfALevel level;
    // The entries are appended to the catalog as they stand. The expected text may be just a piece
    // of a finding: "@ field 2" comes from the second of two Kids, whose index of 1 is reported
    // plus one.
    std::string entries, expected;
  } cases[] = {
      {A1b, "/OpenAction << /S /Hide >>", "6.6.1: Forbidden action type: Hide @ catalog"},
      {A2b, "/OpenAction << /S /GoTo /Next [<< /S /Launch >>] >>",
       "6.5.1: Forbidden action type: Launch"},
      {A2b, "/OpenAction << /S /Named /N /Print >>", "Forbidden Named action: Print"},
      {A3b, "/Names << /JavaScript << >> >>", "6.5.1: Catalog /Names/JavaScript"},
      {A4, "/Names << /JavaScript << >> >> /OpenAction << /S /JavaScript >>", ""},
      {A4, "/OpenAction << /S /SetOCGState >>", "Forbidden action type: SetOCGState"},
      {A4e, "/OpenAction << /S /SetOCGState >>", ""},
      {A2b, "/AA << >>", "6.5.2: Document Catalog contains forbidden /AA"},
      {A4, "/AA << /E << /S /GoTo >> >>", ""},
      {A4, "/AA << /WC << /S /GoTo >> >>", "6.6.3: Document Catalog contains forbidden /AA"},
      {A2b, "/AcroForm << /Fields [<< /Kids [<< >> << /AA << >> >>] >>] >>",
       "additional-actions) @ field 2"},
      {A4, "/AcroForm << /Fields [<< /AA << >> >>] >>", ""},
      {A2b, "/AcroForm << /NeedAppearances true >>", "6.4.1: AcroForm /NeedAppearances"},
      {A3b, "/AcroForm << /XFA [] >>", "prohibited in PDF/A-3"},
      {A2b, "/Perms << /UR3 << >> >>", ""},
      {A4, "/Perms << /UR << >> >>", "6.1.11: Catalog /Perms contains invalid key /UR "},
      {A1b, "/OCProperties << >>", "6.1.13: Optional content"},
      {A2b, "/OCProperties << /D << /Name (A) /AS [] >> >>",
       "6.9: OCG configuration contains forbidden /AS"},
      {A4, "/OCProperties << /D << /Name (A) /AS [<< /Event /Print >>] >> >>", ""},
      {A4, "/OCProperties << /D << /Name (A) >> /Configs [<< /Name (A) >>] >>",
       "6.10: OCG Configs[0]"},
  };
  for (const auto& [level, entries, expected] : cases) {
    // Names the case in a failure message, since all cases share one expectation.
    SCOPED_TRACE(level_name(level) + " " + entries);
    ConformingFile file(level);
    // Built anew for each case, so that the entries of one do not leak into the next.
    file.add_page("");
    file.catalog_entries += entries;
    expect_verdict(findings(file), expected);
  }
}

TEST(InteractiveFeatures, AnnotationsAreJudgedByLevel) {
  // Unless a case says otherwise, the annotation is printed and has no extent.
  const struct {
    // The entries start with the name of the subtype, because they are spliced in directly after
    // /Subtype.
    PdfALevel level;
    std::string entries, expected;
  } cases[] = {
      {A2b, "/Text /F 292", "6.3.2: Annotation /F flags 0x124"},
      {A2b, "/Popup /F 0", ""},
      {A1b, "/Text /Rect [0 0 9 9]", ""},
      {A2b, "/Text /Rect [0 0 0 9]", "6.3.3: Text annotation missing /AP"},
      {A1b, "/Text /CA 0.5", "6.5.3: Text annotation /CA is 0.5 (must be 1.0)"},
      {A2b, "/Redact", ""},
      {A1b, "/Screen", "6.5.2: Annotation type Screen forbidden in PDF/A-1"},
      {A2b, "/FileAttachment", ""},
      {A4, "/FileAttachment", "Annotation type FileAttachment forbidden in PDF/A-4"},
      {A4f, "/FileAttachment", ""},
      {A4e, "/RichMedia", ""},
      {A4, "/RichMedia", "Annotation type RichMedia forbidden in PDF/A-4"},
      {A2b, "/RichMedia", ""},
      {A4, "/Foo", "Annotation type /Foo is not defined"},
      {A2b, "/Widget /Parent << /FT /Btn >> /AP << /N << >> >>", ""},
      {A2b, "/Widget /FT /Tx /AP << /N << >> >>", "/AP /N must be a stream"},
      {A2b, "/Widget /FT /Btn /AP << /N << >> /D << >> >>", "/AP has entries other than /N"},
      {A2b, "/Widget /AA << >>", "6.4.1: Widget annotation contains /AA key"},
      {A4, "/Widget /AA << /K << /S /JavaScript >> >>", ""},
  };
  for (const auto& [level, entries, expected] : cases) {
    SCOPED_TRACE(level_name(level) + " " + entries);
    ConformingFile file(level);
    // The defaults keep other rules quiet: F 4 is Print alone, and a Rect of equal corners needs
    // no appearance from part 2 on. A case that gives its own F or Rect repeats the key and relies
    // on the later one taking effect. With [0 0 0 9] the heights differ, so an appearance is
    // needed although the width is zero.
    file.add_page("", "", "/Annots [<< /F 4 /Rect [5 5 5 5] /Subtype " + entries + " >>]");
    expect_verdict(findings(file), expected);
  }
}

// The list is built from its end: each new item points to the one before, so the forbidden action
// sits in the last of 601 siblings. A walk that gave up after some number of siblings, or treated
// each as a deeper level with a limit, would miss it.
TEST(InteractiveFeatures, EveryBookmarkOfALongListIsJudged) {
  ConformingFile file(A2b);
  file.add_page("");
  int item = file.add("<< /A << /S /Launch >> >>");
  for (int i = 0; i < 600; ++i) item = file.add("<< /Next " + ref(item) + " >>");
  file.catalog_entries += "/Outlines << /First " + ref(item) + " >>";
  EXPECT_THAT(findings(file), ElementsAre("6.5.1: Forbidden action type: Launch @ outline item"));
}

// Each of the 60 levels names the one below twice, so 2 to the power of 60 paths lead to the last
// node. A walk that did not remember its nodes would never finish in practice.
TEST(InteractiveFeatures, GraphsThatDoubleAtEachLevelAreWalkedOnce) {
  ConformingFile file(A2a);
  file.add_page("");
  // The last node carries faults for several checks at once, so each walk has to reach the bottom
  // to report its own.
  int node = file.add("<< /S /Launch /Lang (1) /AA << >> >>");
  for (int i = 0; i < 60; ++i) {
    node = file.add(fmt::format("<< /Next [{0} {0}] /Kids [{0} {0}] /K [{0} {0}] >>", ref(node)));
  }
  // The same top node serves as action, form field, structure tree and name tree, since its Next,
  // Kids and K entries suit the different walks.
  file.catalog_entries += fmt::format(
      "/OpenAction {0} /AcroForm << /Fields [{0}] >> /StructTreeRoot {0} /Names << /EmbeddedFiles "
      "{0} >>",
      ref(node));
  // The list is exact: a fault found again by another path would add an entry and fail the test.
  EXPECT_THAT(
      findings(file),
      ElementsAre(HasSubstr("action type: Launch"), HasSubstr("/Lang value '1'"),
                  HasSubstr("no role mapping"), HasSubstr("Field dictionary contains /AA")));
}

TEST(InteractiveFeatures, ASignatureEndsWithSomeRevision) {
  // All ranges are equally long, so that the size of the first revision stays the same.
  const auto signed_until = [](int64_t start, int64_t length) {
    ConformingFile file(A2b);
    file.add_page("");
    file.catalog_entries += fmt::format(
        "/AcroForm << /Fields [<< /FT /Sig /V << /ByteRange [0 1 {:19} {:19}] >> >>] >>", start,
        length);
    return file.build();
  };
  // The zeros are placeholders; this build only serves to measure the revision.
  const int64_t size = signed_until(0, 0).size();
  const auto judge = [&](int64_t start, int64_t length) {
    // The comment after the revision makes the file longer than what was signed, as a later update
    // would.
    return findings(check_sig_byterange_coverage, signed_until(start, length) + "% later\n", A2b);
  };
  expect_verdict(judge(10, size - 10), "");
  expect_verdict(judge(10, size - 2), "");
  // Start and length add up to size - 10, which lies inside the revision and not at its end.
  expect_verdict(judge(10, size - 20), "does not cover entire file");
  // The sum of these two does not fit into 64 bits, so the check must not be fooled by a result
  // that wraps around.
  expect_verdict(judge(INT64_MAX, INT64_MAX), "does not cover entire file");
}

TEST(InteractiveFeatures, ASignatureCoversItsFileInEveryPart) {
  for (const PdfALevel level : {A1b, A2b, A3b, A4}) {
    ConformingFile file(level);
    file.add_page("");
    file.catalog_entries +=
        "/AcroForm << /Fields [<< /FT /Sig /V << /ByteRange [0 1 2 99999] >> >>] >>";
    // The message shows the sum of the second range: 2 + 99999 = 100001.
    expect_verdict(findings(file), "does not cover entire file: b2+l2=100001");
  }
}

TEST(InteractiveFeatures, AnAttachmentIsDescribedAndAssociated) {
  const struct {
    PdfALevel level;
    // The first text goes into the dictionary of the embedded stream, the second into the file
    // specification. In a PDF name #2F is an escaped slash, so text#2Fplain reads text/plain.
    std::string stream, keys;
    bool associated;
    std::string expected;
  } cases[] = {
      {A3b, "/Subtype /text#2Fplain", "/UF (a)", true, ""},
      {A3b, "/Subtype /text#2Fplain", "/UF (a)", false,
       "6.8: Embedded file specification not associated"},
      {A4f, "/Subtype /text#2Fplain", "/UF (a)", false,
       "6.9: Embedded file specification not associated"},
      {A3b, "/Subtype /text#2Fplain", "/UF null", true, "6.8: File specification missing /UF key"},
      {A3b, "/Subtype /text", "/UF (a)", true, "invalid MIME type 'text'"},
      {A3b, "/Subtype /text#2Fplain /Type /XObject", "/UF (a)", true,
       "missing /Type /EmbeddedFile"},
  };
  for (const auto& [level, stream, keys, associated, expected] : cases) {
    SCOPED_TRACE(stream + keys);
    ConformingFile file(level);
    const std::string specification =
        ref(file.add(fmt::format("<< /F (a) /AFRelationship /Data /EF << /F {} >> {} >>",
                                 ref(file.add_stream(stream, "")), keys)));
    // The association is made by the page and not by the catalog, as an AF entry of any dictionary
    // counts. The other cases keep an empty list.
    file.add_page("", "", associated ? "/AF [" + specification + "]" : "/AF []");
    // The names sit one level down, below Kids, so the test also depends on the tree being walked.
    file.catalog_entries +=
        "/Names << /EmbeddedFiles << /Kids [<< /Names [(a) " + specification + "] >>] >> >>";
    expect_verdict(findings(file), expected);
  }
}

}  // namespace
}  // namespace pdf_compliance::check
