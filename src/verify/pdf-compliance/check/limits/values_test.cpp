/*
 * Builds small files that conform but for one value, and compares the findings with an expected
 * piece of text, where an empty one stands for no findings. The first test crosses each value with
 * four levels and puts it both in an object and in page content, since these are measured by
 * separate code. The second pairs single files with their verdicts, often on both sides of a
 * limit. The last runs one check alone on a box that the page inherits.
 */
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/testing/verdict.h"

namespace pdf_compliance::check {
namespace {

using enum PdfALevel;

// The count is tested before it is lowered, so 0 gives an empty text.
std::string repeat(std::string_view text, size_t count) {
  std::string repeated;
  while (count-- > 0) repeated += text;
  return repeated;
}

TEST(Limits, HoldInTheirOwnPartsOnly) {
  // `parts` are those that reject the value, in an object and in content alike.
  const struct {
    std::string value;
    // One digit for each part, so "23" stands for PDF/A-2 and PDF/A-3, and an empty text for a
    // value that is accepted everywhere.
    std::string_view parts;
  } cases[] = {
      {"2147483647", ""},
      {"2147483648", "123"},
      {"-2147483649", "123"},
      {"32767.0", ""},
      {"3000000000.0", "1"},
      {"4" + repeat("0", 38) + ".0", "123"},
      {"0." + repeat("0", 38) + "1", "23"},
      {"/" + repeat("#41", 127), ""},
      {"/" + repeat("A", 128), "123"},
      {"(" + repeat("\\101", 32767) + ")", ""},
      {"(" + repeat("A", 32768) + ")", "23"},
      {"(" + repeat("A", 65536) + ")", "123"},
  };
  for (const auto& [value, parts] : cases) {
    for (const PdfALevel level : {A1b, A2b, A3b, A4}) {
      // The longest values run to more than 100000 characters, so the trace shows only their
      // start.
      SCOPED_TRACE(level_name(level) + " " + value.substr(0, 50));
      // Turns the part into its digit and looks that up: for A2b it is '2', which is found in "23"
      // but not in "1".
      const bool rejected = parts.find('0' + part_of(level)) != parts.npos;
      const char* expected = !rejected ? "" : level == A1b ? "6.1.12: " : "6.1.13: ";

      ConformingFile in_object(level), in_content(level);
      // Two levels down, so that the value is found only if the walk goes into nested containers.
      in_object.add_page("", "", "/Outer << /Inner [" + value + "] >>");
      // A property list can hold a value of any type, and DP paints nothing and opens nothing that
      // would have to be closed.
      in_content.add_page("/Tag << /Key " + value + " >> DP");
      expect_verdict(findings(in_object), expected);
      expect_verdict(findings(in_content), expected);
    }
  }
}

TEST(Limits, BoundContainersBoxesNestingAndNames) {
  const struct {
    PdfALevel level;
    std::string content, entries, expected;
  } cases[] = {
      {A1b, "", "/List [" + repeat("0 ", 8191) + "]", ""},
      {A1b, "", "/List [" + repeat("0 ", 8192) + "]", "6.1.12: Array capacity (8192)"},
      {A2b, "", "/List [" + repeat("0 ", 8192) + "]", ""},
      {A2b, "", "/MediaBox [14400 3 0 0]", ""},
      {A2b, "", "/TrimBox [0 0 2 841.89]", "TrimBox 2.0x841.9 less than 3 units @ page 1"},
      {A1b, "", "/MediaBox [0 0 20000 1]", ""},
      {A4, "", "/MediaBox [0 0 20000 1]", ""},
      {A2b, repeat("q ", 28) + "Q q", "", ""},
      {A2b, repeat("q ", 29), "", "nesting depth 29"},
      {A2b, "", "/Other /#FF", ""},
      {A2b, "", "/Space [/DeviceN [/Red /#FF]]", "6.1.8: Name value is not a valid UTF-8"},
      {A4, "", "/Described << /FontName /#FF >>", "6.1.7: Name value is not a valid UTF-8"},
  };
  for (const auto& [level, content, entries, expected] : cases) {
    // Names the entries only, so the rows that differ in their content alone share a trace.
    SCOPED_TRACE(level_name(level) + " " + entries.substr(0, 50));
    ConformingFile file(level);
    file.add_page(content, "", entries);
    expect_verdict(findings(file), expected);
  }
}

TEST(Limits, MeasureAnInheritedCropBox) {
  ConformingFile file(A2b);
  const int page = file.add_page("");
  // Replaces the page tree node, which now gives both boxes to a page that states neither. The
  // media box of 9 by 9 is large enough, so only the crop box can fail.
  file.set(2, "<< /Type /Pages /Count 1 /MediaBox [0 0 9 9] /CropBox [0 0 2 2] /Kids [" +
                  fixtures::ref(page) + "] >>");
  expect_verdict(findings(check_all_page_boundaries, file), "CropBox 2.0x2.0 less than 3 units");
}

}  // namespace
}  // namespace pdf_compliance::check
