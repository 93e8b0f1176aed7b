/*
 * Tests level detection, whole validations and the clause lookup on PDF files built in memory.
 * Most tests start from a ConformingFile, change one thing about it, and look at the rule numbers
 * at the head of the findings. The detection tests swap in an XMP packet of their own through
 * with_packet. The work-limit test calls validate_pdfa directly, since it needs a limit far below
 * the default.
 */
#include "verify/pdf-compliance/validate.h"

#include <fmt/core.h>
#include <gmock/gmock.h>

#include <functional>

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

// A file with one blank page whose catalog points to `packet`. The packet need not agree with
// `level`, which is the level that findings() validates at when it is given no other.
ConformingFile with_packet(std::string_view packet, PdfALevel level = PdfALevel::A2b) {
  ConformingFile file(level);
  file.add_page("");
  const int metadata = file.add_stream("/Type /Metadata /Subtype /XML", packet);
  file.catalog_entries += "/Metadata " + fixtures::ref(metadata);
  return file;
}

// Goes the whole way through a built and reopened file rather than handing the packet to the
// parser. "none" stands for an empty result, so that a table can hold it as text.
std::string detected(std::string_view packet) {
  const auto level = detect_pdfa_level(pdf_syntax::open_pdf(with_packet(packet).build()));
  return level ? level_name(*level) : "none";
}

// The byte-order mark FE FF, then two bytes for each character. It does declare part 1, yet
// detection gives nothing, because wide encodings are not read.
std::string utf16_packet() {
  return "\xFE\xFF" + std::string(support::as_text(support::to_utf16be("<d pdfaid:part='1'/>")));
}

TEST(DetectLevel, ReadsAllElevenLevels) {
  std::string names;
  // Drops the five characters "PDF/A", so "PDF/A-1A" leaves "-1A". The joined string checks the
  // order of kPdfALevels along with the names.
  for (const PdfALevel level : kPdfALevels) names += detected(make_xmp_packet(level)).substr(5);
  EXPECT_EQ(names, "-1A-1B-2A-2B-2U-3A-3B-3U-4-4F-4E");
}

TEST(DetectLevel, ReadsBothFormsAndNothingElse) {
  // Part and conformance are looked up separately, each as the first in document order, so they
  // may stand in different elements: part 3 in one and conformance A in its sibling give 3A. A
  // conformance that the part lacks falls back to its plainest level, as U does in part 1, giving
  // 1B. The "none" rows are a part out of range, a part inside a comment, mismatched tags, a byte
  // that is not UTF-8, UTF-16, and an empty packet.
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
    // IsEmpty asks for no findings of any kind, so this also catches a check that reports on sound
    // files.
    EXPECT_THAT(findings(file), IsEmpty()) << level_name(level);
  }
}

TEST(Validate, RejectsAFileThatClaimsNoConformance) {
  // The same fault has another clause number in each part: 6.7.11 in part 1, 6.6.4 in parts 2 and
  // 3, 6.7.3 in part 4. ElementsAre also demands that it be the only finding.
  EXPECT_THAT(findings(with_packet("<d/>", PdfALevel::A1b)), ElementsAre(StartsWith("6.7.11:")));
  EXPECT_THAT(findings(with_packet("", PdfALevel::A3b)), ElementsAre(StartsWith("6.6.4:")));
  EXPECT_THAT(findings(with_packet("<a></b>", PdfALevel::A4)), ElementsAre(StartsWith("6.7.3:")));
  // This page does not come from ConformingFile, so other findings may stand beside the expected
  // one.
  EXPECT_THAT(findings(fixtures::text_page(""), PdfALevel::A2b), Contains(StartsWith("6.6.4:")));
  // It may well declare a part.
  EXPECT_THAT(findings(with_packet(utf16_packet())), IsEmpty());
}

TEST(Validate, ForbidsTransparencyGroupsInPart1Only) {
  const auto with_group = [](PdfALevel level) {
    ConformingFile file(level);
    // The group goes into the page's own entries, the third argument, while content and resources
    // stay empty.
    file.add_page("", "", "/Group " + fixtures::ref(file.add("<< /S /Transparency >>")));
    return findings(file);
  };
  const auto forbidden = Contains(StartsWith("6.4: Document uses transparency"));
  EXPECT_THAT(with_group(PdfALevel::A1b), forbidden);
  // Rules out this one finding only; the file may have others in part 2.
  EXPECT_THAT(with_group(PdfALevel::A2b), Not(forbidden));
}

// A large object is stored once and used by every page, so the work grows with the number of pages
// while the file hardly does. One page must finish within the limit, and 200 pages must exceed it.
TEST(Validate, StopsWithAnErrorWhereSharingMultipliesTheWork) {
  using fixtures::ref;
  // Puts the running number in place of "{}", so "/G{} gs " gives "/G0 gs /G1 gs " and so on. Text
  // without braces is merely repeated.
  const auto repeated = [](std::string_view text, int count) {
    std::string all;
    for (int i = 0; i < count; ++i) all += fmt::format(fmt::runtime(text), i);
    return all;
  };
  // Each adds something large to the file, and gives the entries of a page that uses it.
  const std::function<std::string(ConformingFile&)> cases[] = {
      [&](ConformingFile& file) {
        // 1000 annotations shared by 200 pages make 200,000 visits.
        return "/Annots " + ref(file.add("[" + repeated("<< /Subtype /Link /F 4 >>", 1000) + "]"));
      },
      [&](ConformingFile& file) {
        // An array of 20,000 numbers where a font's Subtype should be a name: 200 pages make
        // 4,000,000 elements to go over.
        const std::string array = ref(file.add("[" + repeated("1 ", 20'000) + "]"));
        return "/Contents " + ref(file.add_stream("", "BT /F 9 Tf (a) Tj ET")) +
               " /Resources << /Font << /F << /Type /Font /Subtype " + array + " >> >> >>";
      },
      [&](ConformingFile& file) {
        // Each list of streams is joined anew.
        const std::string blank = ref(file.add_stream("", std::string(200'000, ' ')));
        // "{0}" is filled in below with the number of a new empty stream for each page. No two
        // lists are then equal, and a result kept for one list cannot serve the next: 200 pages
        // join 40,000,000 blanks.
        return "/Contents [" + blank + " {0} 0 R]";
      },
      [&](ConformingFile& file) {
        // A name of 1000 characters, reached through 50 graphics states that each page selects in
        // turn: 50,000 characters a page, 10,000,000 for 200 pages.
        const std::string name = ref(file.add("/" + std::string(1000, 'x')));
        const std::string states = repeated("/G{} << /RI " + name + " >>", 50);
        return "/Contents " + ref(file.add_stream("", repeated("/G{} gs ", 50))) +
               " /Resources << /ExtGState " + ref(file.add("<<" + states + ">>")) + " >>";
      }};
  for (const auto& share : cases) {
    for (const int pages : {1, 200}) {
      ConformingFile file(PdfALevel::A2b);
      const std::string entries = share(file);
      for (int i = 0; i < pages; ++i) {
        // Entries without "{0}" ignore the argument. The empty stream is added for them all the
        // same, which keeps the cases alike.
        file.add_page("", "", fmt::format(fmt::runtime(entries), file.add_stream("", "")));
      }
      const auto report =
          validate_pdfa(pdf_syntax::open_pdf(file.build()), file.level(), 80'000'000);
      // An early stop shows as the last issue, so looking at the back also checks that nothing was
      // added after it.
      const bool stopped = !report.issues.empty() && report.issues.back().rule == "6.1.1";
      EXPECT_EQ(stopped, pages > 1) << entries;
      // A validation that was cut short must not pass the file, even if it had found nothing until
      // then.
      EXPECT_FALSE(stopped && report.compliant);
    }
  }
}

// The first argument is the key that a check gives, the second the part. An empty result is what
// makes validate_pdfa drop a finding, as for "SUPPRESS".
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
