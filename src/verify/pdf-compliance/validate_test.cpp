#include "verify/pdf-compliance/validate.h"

#include <gmock/gmock.h>

#include "base/support/utf.h"
#include "model/pdf-syntax/testing/open.h"
#include "verify/pdf-compliance/clause.h"
#include "verify/pdf-compliance/testing/conforming_file.h"

namespace pdf_compliance {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

ConformingFile with_packet(std::string_view packet, PdfALevel level = PdfALevel::A2b) {
  ConformingFile file(level);
  file.add_page("");
  const int metadata = file.add_stream("/Type /Metadata /Subtype /XML", packet);
  file.catalog_entries += "/Metadata " + fixtures::ref(metadata);
  return file;
}

std::string detected(std::string_view packet) {
  const auto level = detect_pdfa_level(pdf_syntax::open_pdf(with_packet(packet).build()));
  return level ? level_name(*level) : "none";
}

std::string utf16_packet() {
  return "\xFE\xFF" + std::string(support::as_text(support::to_utf16be("<d pdfaid:part='1'/>")));
}

TEST(DetectLevel, ReadsAllElevenLevels) {
  std::string names;
  for (const PdfALevel level : kPdfALevels) names += detected(make_xmp_packet(level)).substr(5);
  EXPECT_EQ(names, "-1A-1B-2A-2B-2U-3A-3B-3U-4-4F-4E");
}

TEST(DetectLevel, ReadsBothFormsAndNothingElse) {
  const struct {
    std::string packet;
    std::string_view level;
  } cases[] = {
      {"<d><pdfaid:part>\n 2 </pdfaid:part><pdfaid:conformance>U</pdfaid:conformance></d>",
       "PDF/A-2U"},
      {"<r><d pdfaid:part='3'/><d><pdfaid:conformance>A</pdfaid:conformance></d></r>", "PDF/A-3A"},
      {"<r><d><pdfaid:part>1</pdfaid:part></d><d pdfaid:part='2'/></r>", "PDF/A-1B"},
      {"\xEF\xBB\xBF<d pdfaid:part='1' pdfaid:conformance='U'/>", "PDF/A-1B"},
      {"<d pdfaid:part='4' pdfaid:conformance='B'/>", "PDF/A-4"},
      {"<d pdfaid:part='5'/>", "none"},
      {"<d pdfaid:conformance='A'><!-- pdfaid:part='1' --></d>", "none"},
      {"<a pdfaid:part='1'></b>", "none"},
      {"<d pdfaid:part='1' title='\xE9'/>", "none"},
      {utf16_packet(), "none"},
      {"", "none"}};
  for (const auto& c : cases) EXPECT_EQ(detected(c.packet), c.level) << c.packet;
}

TEST(Validate, AcceptsAConformingFileAtEveryLevel) {
  for (const PdfALevel level : kPdfALevels) {
    ConformingFile file(level);
    file.add_page("1 0 0 rg 10 10 50 50 re f");
    EXPECT_THAT(findings(file), IsEmpty()) << level_name(level);
  }
}

TEST(Validate, RejectsAFileThatClaimsNoConformance) {
  EXPECT_THAT(findings(with_packet("<d/>", PdfALevel::A1b)), ElementsAre(StartsWith("6.7.11:")));
  EXPECT_THAT(findings(with_packet("", PdfALevel::A3b)), ElementsAre(StartsWith("6.6.4:")));
  EXPECT_THAT(findings(with_packet("<a></b>", PdfALevel::A4)), ElementsAre(StartsWith("6.7.3:")));
  EXPECT_THAT(findings(fixtures::text_page(""), PdfALevel::A2b), Contains(StartsWith("6.6.4:")));
  // It may well declare a part.
  EXPECT_THAT(findings(with_packet(utf16_packet())), IsEmpty());
}

TEST(Validate, ForbidsTransparencyGroupsInPart1Only) {
  const auto with_group = [](PdfALevel level) {
    ConformingFile file(level);
    file.add_page("", "", "/Group " + fixtures::ref(file.add("<< /S /Transparency >>")));
    return findings(file);
  };
  const auto forbidden = Contains(StartsWith("6.4: Document uses transparency"));
  EXPECT_THAT(with_group(PdfALevel::A1b), forbidden);
  EXPECT_THAT(with_group(PdfALevel::A2b), Not(forbidden));
}

TEST(Clause, IsLookedUpOnce) {
  EXPECT_EQ(clause_in_part("6.1.13-ocprops", 1), "6.1.13");  // and not on to 6.1.12
  EXPECT_EQ(clause_in_part("6.1.13-ocprops", 2), std::nullopt);
  EXPECT_EQ(clause_in_part("6.1.13", 3), "6.1.13");
  EXPECT_EQ(clause_in_part("6.2.8.1", 4), "6.2.7.1");
  EXPECT_EQ(clause_in_part("6.1.2", 4), "6.1.2");
  EXPECT_EQ(clause_in_part("SUPPRESS", 1), std::nullopt);
}

}  // namespace
}  // namespace pdf_compliance
