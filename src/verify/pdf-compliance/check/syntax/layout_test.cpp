/*
 * Tests the checks on file syntax by building files that conform and then spoiling one detail,
 * either in the finished bytes or in the entries given to the builder. Most tests judge the whole
 * file, so a change must cause the expected finding without disturbing anything else. That is why
 * edits keep lengths and offsets intact wherever later bytes depend on them.
 */
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/testing/verdict.h"

namespace pdf_compliance::check {
namespace {

using enum PdfALevel;

using testing::ElementsAre;

TEST(FileSyntax, JudgesTheBytesAroundKeywords) {
  // Each edit leaves the offsets of the objects as they are.
  const struct {
    // The first occurrence of `from` gives way to `to`. The row with "/Length 4 " counts the line
    // end after "q Q" as data and is reported, while "/Length 8 " is accepted for seven bytes
    // because that stream is an embedded file. In "startxref\n9" the extra digit goes before the
    // offset, which then leads elsewhere.
    std::string from, to, expected;
  } cases[] = {
      {"%PDF-1.7\n", "%PDF-1,7\n", "6.1.2: File header version"},
      {"%\xE2\xE3", "%ab", "6.1.2: Missing binary comment"},
      {"\nxref\n", "\nxref \n", "6.1.4: Keyword 'xref' not followed"},
      {"\nxref\n", "\nxref\n\n", "6.1.4: Keyword 'xref' not followed"},
      {"\nxref\n", "\nxref\r\n", ""},
      {"\nxref\n0 ", "\nxref\n0  ", "6.1.4: xref subsection header contains double space"},
      {"65535 f", "65535 x", "6.1.3: Xref entry type"},
      {"65535 f", "6553 f", "6.1.3: Xref entry spacing"},
      {"/ID [", "/XY [", "6.1.3: Trailer dictionary missing required /ID"},
      {"/ID [", "/ID [<>", "6.1.3: Trailer /ID contains empty"},
      {"/ID [<00", "/ID [<0", "6.1.6: Hexadecimal string contains odd"},
      {"3 0 obj\n", "3 0 obj ", "6.1.9: Keyword 'obj' not followed"},
      {"\n3 0 obj", " 3 0 obj", "6.1.9: Object number not preceded"},
      {"\nendobj", " endobj", "6.1.9: Keyword 'endobj' not preceded"},
      {"stream\nq Q", "stream\rq Q", "6.1.7.1: Stream keyword not followed"},
      {"Q\nendstream", "Q endstream", "6.1.7.1: endstream keyword not preceded"},
      {"/Length 3 ", "/Length 4 ", "6.1.7.1: Stream Length mismatch: declared 4, actual 3"},
      {"/Length 7 ", "/Length 8 ", ""},
      {"(xy)", "<4g>", "6.1.6: Hexadecimal string contains non-hex"},
      {"\n3 0 obj", "\n9 0 obj", "6.1.4: Cross-reference entry of object 3 0 does not lead to it"},
      {"startxref\n", "startxref\n9", "6.1.4: Cross-reference data are damaged"},
      {"%%EOF", "%%EO", "6.1.3: File does not end with its last %%EOF"},
      {"%%EOF", "%%EOF\n9 0 obj", "6.1.3: File does not end with its last %%EOF"},
      {"%%EOF", "%%EOF\r\n\n", ""},
  };
  ConformingFile file(A2b);
  // The content gives the stream of length 3 that the rows edit, and the note gives a string of
  // four bytes that "<4g>" can replace in place.
  file.add_page("q Q", "", "/Note (xy)");
  file.add_stream("/Type /EmbeddedFile", "1234567");
  for (const auto& [from, to, expected] : cases) {
    SCOPED_TRACE(to);
    // Built anew for each row, so that edits do not add up.
    std::string bytes = file.build();
    // A `from` that does not occur would make replace() throw std::out_of_range, so a row cannot
    // pass without its edit.
    bytes.replace(bytes.find(from), from.size(), to);
    expect_verdict(findings(bytes, A2b), expected);
  }
}

// The cross-reference stream says that object 90 is a member of the container. The container holds
// 90 in one round and 91 in the other, where the entry leads to nothing.
TEST(FileSyntax, ObjectStreamsMustHoldTheirMembers) {
  for (const std::string member : {"90", "91"}) {
    ConformingFile file(A2b);
    file.add_page("");
    // "90 0 " is five bytes long, hence /First 5: object 90 at offset 0, followed by its value
    // null.
    const auto container =
        static_cast<char>(file.add_stream("/Type /ObjStm /N 1 /First 5", member + " 0 null"));
    // One entry, for object 90, in three fields of one byte each: type 2 for a member of an object
    // stream, the number of the container, and index 0.
    const int section = file.add_stream("/Type /XRef /Size 91 /Index [90 1] /W [1 1 1]",
                                        std::string{'\2', container, '\0'});
    // Four digits hold the place of the offset, which is known only after the build. Overwriting
    // them moves nothing as long as the offset is below 10000.
    file.trailer_entries += "/XRefStm 0000 ";
    std::string bytes = file.build();
    const size_t offset = bytes.find(fmt::format("\n{} 0 obj", section)) + 1;
    // The 9 is the length of "/XRefStm " with its space.
    bytes.replace(bytes.find("/XRefStm") + 9, 4, fmt::format("{:04}", offset));
    expect_verdict(findings(bytes, A2b),
                   member == "90" ? "" : "entry of object 90 0 does not lead");
  }
}

TEST(FileSyntax, Part4TakesAnyMinorVersion) {
  for (const std::string_view version : {"2.0", "2.1", "1.7"}) {
    ConformingFile file(A4);
    // The three characters after "%PDF-".
    file.header.replace(5, 3, version);
    file.add_page("");
    expect_verdict(findings(file), version == "1.7" ? "header, found '1.7'" : "");
  }
}

TEST(FileSyntax, TakesNoStringOrStreamDataForSyntax) {
  const std::string lookalike =
      " xref 1  0  obj <abc> /Type /XRef stream endstream endobj trailer ";
  ConformingFile file(A1b);
  file.add_page("");
  file.add("(" + lookalike + ")");
  // The data hold "endstream" on a line of its own, so the true end can be found by the declared
  // length but not by the first keyword.
  file.add_stream("", lookalike + "\nendstream\n" + lookalike);
  expect_verdict(findings(file), "");
}

TEST(FileSyntax, JudgesTheDictionariesOfStreams) {
  const struct {
    PdfALevel level;
    std::string entries, expected;
  } cases[] = {
      {A1b, "/Filter [/FlateDecode /LZWDecode]", "6.1.10: LZWDecode filter is forbidden"},
      {A1b, "/Filter /JPXDecode", "6.1.9: JPXDecode"},
      {A2b, "/Filter /JPXDecode", ""},
      {A3b, "/Filter /flatedecode", "6.1.7.2: Non-standard stream filter /flatedecode"},
      {A2b, "/Filter /JBIG2Decode /DecodeParms [<< /JBIG2Globals 3 0 R >>]", "warning 6.1.8"},
      {A4, "/F (elsewhere)", "6.1.6.1: Stream dictionary contains /F file"},
      {A2b, "/ 1", "contains empty key"},
  };
  for (const auto& [level, entries, expected] : cases) {
    SCOPED_TRACE(entries);
    ConformingFile file(level);
    file.add_page("");
    // The streams are empty, so the verdict rests on their dictionaries alone.
    file.add_stream(entries, "");
    expect_verdict(findings(file), expected);
  }
}

TEST(FileSyntax, Part4LeavesOnlyModDateInTheInformationDictionary) {
  ConformingFile file(A4);
  file.add_page("");
  file.trailer_entries += "/Info " + fixtures::ref(file.add("<< /Title (A) /ModDate (D:2020) >>"));
  // ElementsAre demands exactly one finding: as long as PieceInfo is absent, /Title is not
  // reported as well. Once it is there, /Title is reported and /ModDate is not.
  EXPECT_THAT(findings(check_trailer_requirements, file),
              ElementsAre(testing::HasSubstr("without PieceInfo")));
  file.catalog_entries += "/PieceInfo << >>";
  EXPECT_THAT(findings(check_trailer_requirements, file),
              ElementsAre(testing::HasSubstr("contains /Title")));
}

}  // namespace
}  // namespace pdf_compliance::check
