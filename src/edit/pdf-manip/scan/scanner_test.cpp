/*
 * Scans small documents built in memory and compares the origin of each glyph, some records of the
 * scan and the error messages with written-out values.
 */
#include "edit/pdf-manip/scan/scanner.h"

#include <fmt/core.h>
#include <gmock/gmock.h>

#include "edit/pdf-manip/scan/text_run.h"
#include "edit/pdf-manip/testing/documents.h"

namespace pdf_manip::text_run {
namespace {

using fixtures::ref;
using tavorine_morsane::load;

Result<Scan> scan_of(const Document& document, FontCache::ToUnicodeOverride to_unicode = {}) {
  const auto pages = std::make_shared<const PageTree>(document);
  return Scanner(std::make_shared<FontCache>(document, pages, std::move(to_unicode)))
      .scan_page(pages->pages()[0]);
}

std::string origins(const Scan& scan) {
  std::string text;
  for (const Glyph& glyph : scan.glyphs) {
    const geometry::Point origin = scan.matrix_at(glyph).translation();
    text += fmt::format("{}@{:g},{:g} ", glyph.code->text, origin.x, origin.y);
  }
  return text;
}

TEST(Scanner, PlacesGlyphs) {
  // Letters of /C advance by 6 at size 10. In the third case a takes (6 + 1) * 0.5 = 3.5 and the
  // blank (6 + 1 + 2) * 0.5 = 4.5, while the 500 takes back 2.5, so b stands at 3.5 + 4.5 - 2.5 =
  // 5.5.
  const std::pair<std::string, std::string_view> cases[] = {
      {"2 0 0 2 0 0 cm 1 0 0 1 10 10 cm BT (ab) Tj", "a@20,20 b@32,20 "},
      {"BT 0 2 -2 0 100 50 Tm 0 -10 Td (ab) Tj", "a@120,50 b@120,62 "},
      {"BT 1 Tc 2 Tw 50 Tz [(a ) 500 (b)] TJ (c) Tj", "a@0,0  @3.5,0 b@5.5,0 c@9,0 "},
      {"BT 5 -12 TD (a) ' 3 1 (b c) \"", "a@5,-24 b@5,-36  @12,-36 c@22,-36 "},
      {"q /C 20 Tf 4 Tc Q BT (\\1b) Tj", "fi@0,0 b@6,0 "},
      {"BT /V 10 Tf 50 Tz [<3042> 200 <3044>] TJ", "あ@0,0 い@0,-12 "}};
  for (const auto& [content, expected] : cases) {
    const Document document = page_showing("/C 10 Tf " + content + " ET");
    EXPECT_EQ(origins(scan_of(document).value()), expected) << content;
  }
}

TEST(Scanner, EntersFormsWhereTheyAreDrawn) {
  fixtures::PdfBuilder pdf;
  const std::string fonts = add_fonts(pdf);
  // The stray Q must not undo the page's state, the inner Do must not enter the form again, and
  // the open q with its scaling by 9 must not reach the b that follows on the page.
  const int form = pdf.add_stream("/Subtype /Form /Matrix [2 0 0 2 5 0] /Resources << >>",
                                  "Q BT (a) Tj ET /X Do q 9 0 0 9 0 0 cm");
  pdf.add_page("/C 10 Tf /P << /MCID 0 >> BDC 1 0 0 1 0 7 cm /X Do EMC BT (b) Tj ET",
               fonts + " /XObject << /X " + ref(form) + " >>");
  const Document document = load(pdf.build());
  const Scan scan = scan_of(document).value();

  EXPECT_EQ(origins(scan), "a@5,7 b@0,7 ");
  const geometry::Rect cell = scan.cell(scan.glyphs[0]);
  EXPECT_EQ(fmt::format("{:g} {:g} {:g} {:g}", cell.x0, cell.y0, cell.x1, cell.y1), "5 2 17 24");
  ASSERT_EQ(scan.containers.size(), 2);
  EXPECT_EQ(scan.containers[1].parent_op_index, 3);
  // The form's text lies within the mark that was open at its Do, while b comes after the EMC.
  EXPECT_EQ(scan.shows[0].marked_content, 0);
  EXPECT_EQ(scan.shows[1].marked_content, std::nullopt);

  const auto runs =
      extract_text_runs(scan.containers[0].content, FontMap::from_page(document, 1).value());
  EXPECT_THAT(*runs, testing::ElementsAre(testing::FieldsAre("b", 6, 7, 0, 7, 6)));
}

TEST(Scanner, RefusesFormsThatNestOrMultiplyWithoutBound) {
  // 70 levels are more than the 64 allowed. With 40, each form draws the next one twice, which
  // doubles the runs at every level until a limit is met. The show of an empty string is a
  // finding, so these containers are not dropped.
  const std::tuple<int, std::string_view, std::string_view> cases[] = {
      {70, "/X Do", "content rejected: forms nested too deep"},
      {40, "() Tj /X Do /X Do", "content rejected: too many glyphs or operations"}};
  for (const auto& [depth, content, error] : cases) {
    fixtures::PdfBuilder pdf;
    std::string resources = "/XObject << /X " + ref(pdf.add_stream("/Subtype /Form", "")) + " >>";
    for (int i = 0; i < depth; ++i) {
      const int form = pdf.add_stream("/Subtype /Form /Resources << " + resources + " >>", content);
      resources = "/XObject << /X " + ref(form) + " >>";
    }
    pdf.add_page(content, resources);
    EXPECT_EQ(scan_of(load(pdf.build())).error().message(), error);
  }
}

TEST(Scanner, ReadsThroughAnotherToUnicodeMap) {
  const Document document = page_showing("BT /C 10 Tf (ab) Tj ET");
  const auto map = [](const Lookup&) {
    // Only 61, the letter a, is in the map, so b keeps its own text. The advance of 6 does not
    // change with the text.
    return Object(Stream({}, "begincmap 1 beginbfchar <61> <0416> endbfchar endcmap"));
  };
  EXPECT_EQ(origins(scan_of(document, map).value()), "Ж@0,0 b@6,0 ");
}

}  // namespace
}  // namespace pdf_manip::text_run
