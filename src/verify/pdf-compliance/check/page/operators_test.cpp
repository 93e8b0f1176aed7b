/*
 * Runs the content and XObject checks on small PDF files built in memory and compares what they
 * report with an expected text. Each test goes through a table of cases and builds a fresh file
 * for each, so that findings of one case cannot leak into the next. An empty expected text stands
 * for no findings, and the others may quote just a part of the message. Where a check function is
 * handed to findings(), the verdict rests on that check alone.
 */
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/testing/verdict.h"

namespace pdf_compliance::check {
namespace {

using namespace std::string_view_literals;
using enum PdfALevel;

// In the second case 6 x 1 samples of 8 bits in one gray channel make 6 bytes of image data, which
// are exactly "Xy <a>", so neither the unknown operator nor the odd hexadecimal string counts. BX
// and EX do not excuse an unknown operator. The surrogates DB80 DC00 encode U+F0000, which is
// private use, while D83D DE00 encode U+1F600, which is not. U+E000 is private use too, but it
// passes at A2b because only part 4 has that rule. In "/Im#31" the escape #31 is the digit 1, so
// the message says Im1.
TEST(PageContent, IsJudgedByItsTokens) {
  const struct {
    PdfALevel level;
    std::string content, expected;
  } cases[] = {
      {A2b, "q Q/Span<</MCID 0>>BDC EMC/P BMC EMC % Xy EMC", ""},
      {A2b, "BI /W 6 /H 1 /BPC 8 /CS /G ID Xy <a> EI", ""},
      {A2b, "BX Xy EX", "6.2.2: Content stream contains undefined operator @ page 1"},
      {A1b, "undefined", "6.2.10: Content stream contains undefined operator"},
      {A2b, "EMC /P BMC", "EMC without matching BMC/BDC"},
      {A2b, "/P BMC /P BMC EMC", "1 unclosed marked content"},
      {A2b, "BI /W 1 /H 1 /IM true /F [/AHx /lzw] ID 00> EI",
       "6.1.9: Inline image uses forbidden LZWDecode"},
      {A4, "/P << /Alt <abc> >> DP", "6.1.5: Hexadecimal string in content stream contains odd"},
      {A2b, "/P << /ActualText <FEFFE000> >> BDC EMC", ""},
      {A4, "/P << /ActualText <FEFFDB80DC00> >> BDC EMC", "/ActualText contains PUA"},
      {A4, "/P << /ActualText <FEFFD83DDE00> >> BDC EMC", ""},
      {A2b, "/F9 12 Tf", "6.2.2: Font /F9 referenced by Tf but not in Resources/Font"},
      {A2b, "/Im#31 Do", "6.2.2: /Im1 referenced by Do but not in Resources/XObject"},
  };
  for (const auto& [level, content, expected] : cases) {
    SCOPED_TRACE(content);
    ConformingFile file(level);
    file.add_page(content);
    expect_verdict(findings(file), expected);
  }
}

// Contents that are null or an empty array are no fault, but a reference to nothing is, and one
// bad member spoils a whole array.
TEST(PageContent, MustBeThereAndDecodeToItsEnd) {
  // "@" stands for a form whose compressed data lack their end, "!" for one that lacks only its
  // checksum, and "?" for good content.
  const std::pair<std::string, std::string> cases[] = {
      {"/Contents null", ""},
      {"/Contents []", ""},
      {"/Contents [? ?]", ""},
      {"/Contents !", ""},
      {"/Contents 99 0 R", "6.2.2: Content stream is missing or damaged @ page 1"},
      {"/Contents [? 99 0 R]", "Content stream is missing"},
      {"/Contents @", "Content stream is missing"},
      {"/Contents [? @]", "Content stream is missing"},
      {"/Contents ? /Resources << /XObject << /Fm @ >> >>",
       "Form XObject Fm is missing or damaged"},
  };
  for (const auto& [entries, expected] : cases) {
    SCOPED_TRACE(entries);
    ConformingFile file(A2b);
    // The good content paints Fm, which lets the last case reach the damaged form through the
    // resources.
    const std::string good = fixtures::ref(file.add_stream("", "/Fm Do"));
    // The data come as a string_view because the "!" stream ends in a zero byte that holds the
    // last bits of its end-of-block code. A plain C string would lose that byte, and with it the
    // end of the data.
    const auto compressed = [&](std::string_view data) {
      return fixtures::ref(
          file.add_stream("/Subtype /Form /BBox [0 0 9 9] /Filter /FlateDecode", data));
    };
    // "q Q", in a block of fixed codes.
    const std::map<char, std::string> streams = {
        {'?', good},
        {'!', compressed("\x78\x9C\x2B\x54\x08\x04\x00"sv)},
        {'@', compressed("\x78\x9C\x2B\x54")}};
    std::string filled;
    // Every "?", "!" and "@" becomes a reference and all else is copied, so these three characters
    // can have no other use in a case.
    for (const char c : entries) {
      const auto stream = streams.find(c);
      filled += stream != streams.end() ? stream->second : std::string(1, c);
    }
    file.add_page("", "/XObject << /Fm " + good + " >>", filled);
    expect_verdict(findings(check_page_content_streams_cached, file), expected);
  }
}

// A form that is not painted passes whatever its content or keys. DeviceRGB and Pattern name
// colour spaces that need no resource. With an empty Resources dictionary a missing ExtGState is
// an error but a missing font is not.
TEST(PageContent, FormsAreJudgedOnlyIfPainted) {
  const struct {
    std::string page, entries, form, expected;
  } cases[] = {
      {"", "", "Xy /G gs", ""},
      {"/Fm Do", "", "Xy", "Form XObject Fm contains undefined operator"},
      {"/Fm Do", "", "/DeviceRGB cs /Pattern CS", ""},
      {"/Fm Do", "", "/F1 12 Tf", "Fm references resources but has no explicit Resources"},
      {"/Fm Do", "/Resources << >>", "/G gs", "Fm references resource names not in its own"},
      {"/Fm Do", "/Resources << /ExtGState << /G << >> >> >>", "/G gs", ""},
      {"/Fm Do", "/Resources << >>", "/F1 12 Tf", ""},
      {"/Fm Do", "/Ref << >>", "", "6.2.9.2: Form XObject Fm is a reference XObject"},
      {"/Fm Do", "/Subtype2 /PS", "", "6.2.9.1: Form XObject Fm has Subtype2=PS"},
      {"", "/Subtype2 /PS /PS 1 0 R", "", ""},
      {"/Fm Do", "/BBox 0", "", "Form XObject Fm missing required /BBox"},
      {"", "/Subtype /PS", "", ""},
      {"/Fm Do", "/Subtype /PS", "", "6.2.9.3: PostScript XObject Fm is not allowed"},
  };
  for (const auto& [page, entries, form, expected] : cases) {
    SCOPED_TRACE(entries + form);
    ConformingFile file(A2b);
    // The case's entries follow the defaults so that a repeated key, such as "/BBox 0" or
    // "/Subtype /PS", replaces the one before it.
    const int number = file.add_stream("/Subtype /Form /BBox [0 0 9 9] " + entries, form);
    file.add_page(page, "/XObject << /Fm " + fixtures::ref(number) + " >>");
    expect_verdict(findings(file), expected);
  }
}

TEST(PageContent, MayInheritOnlyResourcesThatItDoesNotName) {
  for (const std::string content : {"q Q", "/G gs"}) {
    ConformingFile file(A2b);
    const std::string stream = fixtures::ref(file.add_stream("", content));
    const int page = file.add("<< /Type /Page /Parent 2 0 R /Contents " + stream + " >>");
    // The graphics state G exists only in the parent node. The page that names it is at fault,
    // although a lookup with inheritance would succeed, while "q Q" names nothing and needs no
    // dictionary.
    file.set(2, "<< /Type /Pages /Count 1 /Resources << /ExtGState << /G << >> >> >> /Kids [" +
                    fixtures::ref(page) + "] >>");
    expect_verdict(findings(check_explicit_resources, file),
                   content == "q Q" ? "" : "explicitly associated");
  }
}

}  // namespace
}  // namespace pdf_compliance::check
