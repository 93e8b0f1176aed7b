/*
 * Runs small PDF pages through the interpreter and compares what reaches a recording device with
 * expected strings. The recorder turns glyphs, paths and clips into short lines of text, so a test
 * can check position, colour and order at once. Positions across many kinds of font are checked
 * against PyMuPDF, the rest against values that can be worked out by hand from the font size and
 * the matrices.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/fixtures/workspace.h"
#include "draw/pdf-interpret/font/testing/glyph_device.h"
#include "draw/pdf-interpret/font/testing/sample_fonts.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_interpret {
namespace {

using font::page_with_font;
using geometry::Affine;
using testing::ElementsAre;
using testing::IsEmpty;

// Notes each glyph as its text and origin, and each path and clip as its box.
class Recorder final : public font::GlyphDevice {
 public:
  // The labels are picked by the index of the variant, so they must follow the order of its
  // alternatives: fill, stroke, invisible. A Type 3 glyph is run against this same recorder, which
  // is how its paths end up in `shapes`.
  void draw_glyph(const font::Glyph& glyph, const Affine& transform, const Affine& glyph_transform,
                  const Paint& paint, const GlyphDrawMode& mode) override {
    constexpr const char* kModes[] = {"", " stroked", " invisible"};
    const geometry::Point origin = (transform * glyph_transform).translation();
    glyphs.push_back(fmt::format("{} {:.2f} {:.2f}{}", glyph.as_unicode().value_or("?"), origin.x,
                                 origin.y, kModes[mode.index()]));
    if (glyph.is_type3()) glyph.render_glyph(transform, glyph_transform, paint, *this);
  }
  // Expects a plain colour; std::get throws on a pattern. Any red at all counts as "red", so black
  // and blue are both "other".
  void draw_path(const geometry::Path& path, const Affine& transform, const Paint& paint,
                 const PathDrawMode&) override {
    note(std::get<Color>(paint).components[0] > 0 ? "red" : "other",
         path.control_bounds(transform));
  }
  void push_clip_path(const ClipPath& clip) override { note("clip", clip.path.control_bounds()); }

  std::vector<std::string> glyphs;
  std::vector<std::string> shapes;

 private:
  // Rounds to whole units, so the expected boxes should not lie near a half.
  void note(std::string_view what, const geometry::Rect& box) {
    shapes.push_back(
        fmt::format("{} {:.0f} {:.0f} {:.0f} {:.0f}", what, box.x0, box.y0, box.x1, box.y1));
  }
};

// Runs the first page only. The opened file is a temporary that lives until run() has returned, so
// the recorder must keep nothing that points into it.
std::unique_ptr<Recorder> record(const std::string& file) {
  auto recorder = std::make_unique<Recorder>();
  recorder->run(pdf_syntax::open_pdf(file).pages()[0]);
  return recorder;
}

constexpr std::string_view kBoxes = "/Subtype /Type1 /FontDescriptor << /FontFile3 @Cff >>";

// Gives both glyphs the same procedure. The font matrix makes 100 glyph units one em: at size 10 a
// box 50 wide covers 50 * 0.01 * 10 = 5 units, and the width of 60 advances by 6.
std::string type3(std::string_view procedure) {
  return fmt::format(
      "/Subtype /Type3 /FontMatrix [0.01 0 0 0.01 0 0] /FontBBox [0 0 0 0] /FirstChar 65 "
      "/LastChar 66 /Widths [60 70] /Encoding << /Differences [65 /A /eacute] >> "
      "/CharProcs << /A @({0})@ /eacute @({0})@ >>",
      procedure);
}

// Compares text and origin of each glyph with PyMuPDF for simple, standard, Type 3 and composite
// fonts.
TEST(Text, LandsWhereThePeerPutsIt) {
  // Code 65 keeps its meaning from the base encoding while 66 is renamed to eacute, so both ways
  // of finding a glyph are used.
  const auto simple = [](std::string_view subtype, std::string_view descriptor) {
    return fmt::format(
        "/Subtype /{} /BaseFont /Sample /FirstChar 65 /LastChar 66 /Widths [600 700] "
        "/Encoding << /Differences [66 /eacute] >> /FontDescriptor << {} >>",
        subtype, descriptor);
  };
  // The widths are listed for CIDs 34 and 843, which are the codes 0022 and 034B of the Identity
  // encodings.
  const auto composite = [](std::string_view encoding, std::string_view subtype,
                            std::string_view file) {
    return fmt::format(
        "/Subtype /Type0 /BaseFont /Sample /Encoding /{} /DescendantFonts [<< /Subtype /{} "
        "/BaseFont /Sample /W [34 [600] 843 [900]] /FontDescriptor << {} >> "
        "/CIDSystemInfo << /Registry (Adobe) /Ordering (Japan1) /Supplement 2 >> >>]",
        encoding, subtype, file);
  };
  const struct {
    std::string font;
    std::string_view first, second;
  } cases[] = {
      {simple("Type1", "/FontFile @Type1"), "(AB)", "(BA)"},
      {simple("Type1", "/FontFile3 @Cff"), "(AB)", "(BA)"},
      {simple("TrueType", "/Flags 32 /FontFile2 @TrueType"), "(AB)", "(BA)"},
      {simple("TrueType", "/Flags 4 /FontFile2 @SymbolTrueType"), "(AA)", "(A)"},
      {"/Subtype /Type1 /BaseFont /Times-Italic", "(Ab c)", "(d e)"},
      {type3("0 0 d0 0 0 50 50 re f"), "(AB)", "(BA)"},
      {composite("Identity-H", "CIDFontType2", "/FontFile2 @TrueType"), "<0022034B>", "<0022>"},
      {composite("Identity-H", "CIDFontType0", "/FontFile3 @WrappedCidCff"), "<0022034B>",
       "<0022>"},
      {composite("UniJIS-UCS2-H", "CIDFontType0", "/FontFile3 @CidCff"), "<00413042>", "<0041>"},
      {composite("Identity-V", "CIDFontType0", "/FontFile3 @CidCff"), "<0022034B>", "<0022>"},
  };

  const fixtures::Workspace workspace;
  std::string ours;
  for (size_t i = 0; i < std::size(cases); ++i) {
    // The last case is taken to be the vertical one and gets a horizontal scaling of 100, so new
    // cases belong before it.
    const bool is_vertical = i + 1 == std::size(cases);
    // Sets every value that moves text. In the first case A lands at 20, 102, raised by 2; its
    // width of 600 and the character spacing of 1 put the next glyph at 20 + (6 + 1) * 0.5 =
    // 23.50. The -250 then adds 2.5 * 0.5 = 1.25 before the second string.
    const std::string file = page_with_font(
        cases[i].font, fmt::format("BT /F 10 Tf 20 100 Td 1 Tc 3 Tw {} Tz 2 Ts [{} -250 {}] TJ ET",
                                   is_vertical ? 100 : 50, cases[i].first, cases[i].second));
    // The script sorts these names as text, which matches the order of the cases only up to 9.pdf;
    // 10.pdf would come before 2.pdf.
    workspace.write(fmt::format("{}.pdf", i), file);
    ours += fmt::format("{}\n", fmt::join(record(file)->glyphs, ", "));
  }
  // PyMuPDF measures y downwards from the top of the page, so the script subtracts it from 200.
  EXPECT_EQ(ours, workspace.run_python(R"py(
import fitz, glob
for name in sorted(glob.glob("*.pdf")):
    document = fitz.open(name)
    glyphs = [glyph for span in document[0].get_texttrace() for glyph in span["chars"]]
    print(", ".join(f"{chr(c)} {x:.2f} {200 - y:.2f}" for c, _, (x, y), _ in glyphs))
)py"));
}

// The modes repeat in fours: mode % 4 selects fill, stroke, both or neither, and mode / 4 is the
// number of clips. Mode 6 thus draws twice and clips once. Mode 3 stands apart from 7, because its
// glyph is still reported, as invisible.
TEST(Text, FollowsTheRenderingMode) {
  const std::vector<std::string> calls[] = {
      {"A 5.00 6.00"}, {"A 5.00 6.00 stroked"}, {"A 5.00 6.00", "A 5.00 6.00 stroked"}, {}};
  for (int mode = 0; mode < 8; ++mode) {
    const auto page =
        record(page_with_font(kBoxes, fmt::format("BT /F 100 Tf {} Tr 5 6 Td (A) Tj ET", mode)));
    EXPECT_EQ(page->glyphs,
              mode == 3 ? std::vector<std::string>{"A 5.00 6.00 invisible"} : calls[mode % 4]);
    // The parentheses matter: they build a vector of mode / 4 copies, where braces would not. At
    // size 100 the box is 10 wide and 70 high, moved by 5 and 6.
    EXPECT_EQ(page->shapes, std::vector<std::string>(mode / 4, "clip 5 6 15 76")) << mode;
  }
}

// Neither space has an outline, so the clip path is still empty at ET and no clip is pushed.
TEST(Text, SpacesClipNothing) {
  EXPECT_THAT(record(fixtures::text_page("BT /F1 10 Tf 7 Tr (  ) Tj ET"))->shapes, IsEmpty());
}

// The first string is not drawn but still advances, by 333 / 1000 * 10 = 3.33, which is where A
// appears.
TEST(Text, AMissingFontShowsOnlyAsciiStrings) {
  // In Helvetica the code 0xC4 is the tilde, 333 wide.
  EXPECT_THAT(record(fixtures::text_page("BT /None 10 Tf (\xC4) Tj (A) Tj ET"))->glyphs,
              ElementsAre("A 3.33 0.00"));
}

// After d1 the procedure's own blue is ignored and the red of the text is used; after d0, or with
// neither operator, the blue stands. The box of 50 by 30 shrinks to 5 by 3 and starts at 5, 6.
TEST(Type3Text, OnlyAShapeGlyphTakesTheColourOfTheText) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"0 0 0 0 1 1 d1", "red 5 6 10 9"}, {"0 0 d0", "other 5 6 10 9"}, {"", "other 5 6 10 9"}};
  for (const auto& [start, expected] : cases) {
    const std::string font = type3(fmt::format("{} 0 0 1 rg 0 0 50 30 re f", start));
    EXPECT_THAT(record(page_with_font(font, "1 0 0 rg BT /F 10 Tf 5 6 Td (A) Tj ET"))->shapes,
                ElementsAre(expected));
  }
}

// The bytes 80 and 81 are not valid UTF-8 on their own, so names turned into text could become
// equal and both codes would draw the same box. With no widths given, the second glyph starts at 0
// as well.
TEST(Type3Text, KeepsNamesApartThatAreNoText) {
  const std::string_view font =
      "/Subtype /Type3 /FontMatrix [1 0 0 1 0 0] /Encoding << /Differences [1 /#80 /#81] >> "
      "/CharProcs << /#80 @(0 0 1 1 re f)@ /#81 @(0 0 2 2 re f)@ >>";
  EXPECT_THAT(record(page_with_font(font, "BT /F 1 Tf <0102> Tj ET"))->shapes,
              ElementsAre("other 0 0 1 1", "other 0 0 2 2"));
}

// The A inside the procedure adds nothing, and the procedure then goes on to its box. Each outer A
// therefore leaves one box of 10 * 0.01 * 10 = 1 unit, the second 6 further on.
TEST(Type3Text, AGlyphThatShowsItselfEnds) {
  const auto page = record(page_with_font(type3("0 0 d0 BT /F 100 Tf (A) Tj ET 0 0 10 10 re f"),
                                          "BT /F 10 Tf (AA) Tj ET"));
  EXPECT_THAT(page->shapes, ElementsAre("other 0 0 1 1", "other 6 0 7 1"));
}

}  // namespace
}  // namespace pdf_interpret
