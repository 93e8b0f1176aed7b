/*
 * Renders small PDF files built in memory and checks the pixels that come out. The helpers write
 * objects as text, page() puts them into a one-page file, and draw() renders that with a new
 * cache, so no glyph, tile or mask carries over from one drawing to the next. A point is a pixel
 * there, and pixel rows count from the top while PDF coordinates count from the bottom. The checks
 * read single pixels, a sketch of one row or the whole painted area; the last test compares
 * pictures with those of mutool instead.
 */
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "base/raster/testing/pixels.h"
#include "draw/pdf-interpret/font/testing/sample_fonts.h"
#include "draw/pdf-render/testing/render_file.h"

namespace pdf_render {
namespace {

using fixtures::stream;
using raster::painted_area;
using raster::sketch;

// A page of 200 by 200 points. Its content, and that of the objects, which count from 3, may use
// object 3 as pattern /P, font /T or the group of the soft masks /Lum, /Lit and /Inv, and draw
// objects 3 and 4 as /X and /Y.
std::string page(std::string_view content, const std::vector<std::string>& objects = {}) {
  fixtures::PdfBuilder pdf;
  for (const std::string& object : objects) pdf.add(object);
  // A test may pass fewer objects than are named here, as long as its content leaves the others
  // unused. The transfer function of /Inv runs from 1 to 0 with exponent 1, so it turns a value v
  // into 1 - v.
  pdf.add_page(content, R"(
      /Pattern << /P 3 0 R >> /ColorSpace << /Tint [/Pattern /DeviceRGB] >> /XObject << /X 3 0 R /Y 4 0 R >>
      /Font << /T 3 0 R /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >>
      /ExtGState << /Half << /ca 0.5 >> /Mul << /BM /Multiply >>
        /Lum << /SMask << /S /Luminosity /G 3 0 R >> >>
        /Lit << /SMask << /S /Luminosity /G 3 0 R /BC [1] >> >>
        /Inv << /SMask << /S /Alpha /G 3 0 R
                          /TR << /FunctionType 2 /Domain [0 1] /C0 [1] /C1 [0] /N 1 >> >> >> >>)");
  return pdf.build();
}

// A cell of paint type 1 has its own colours; one of type 2 takes the colour given with the
// pattern, through /Tint. `geometry` follows the empty /Resources, so resources passed in it come
// later in the dictionary.
std::string tiling(std::string_view geometry, std::string_view cell, int paint_type = 1) {
  return stream("/PatternType 1 /TilingType 1 /Resources << >> /PaintType " +
                    std::to_string(paint_type) + " " + std::string(geometry),
                cell);
}

// Blending in an isolated group starts from nothing; otherwise it sees what already lies below the
// group. /I is false unless given.
std::string group(std::string_view content, bool is_isolated = true) {
  const std::string isolation = is_isolated ? "/I true" : "";
  return stream("/Subtype /Form /BBox [0 0 200 200] /Group << /S /Transparency /CS /DeviceGray " +
                    isolation + " >>",
                content);
}

// These must be the first objects of the page, in this order: the font becomes object 3 and names
// its procedure as object 4. Eight glyph units make one em, so at size 8 a glyph unit is a point,
// and at size 100 a box of 8 by 8 covers 100 by 100 points.
std::vector<std::string> type3_font(std::string_view procedure) {
  return {
      "<< /Type /Font /Subtype /Type3 /FontBBox [0 0 8 8] /FontMatrix [0.125 0 0 0.125 0 0]"
      " /Encoding << /Differences [97 /a] >> /CharProcs << /a 4 0 R >>"
      " /FirstChar 97 /LastChar 97 /Widths [10] >>",
      stream("", procedure)};
}

// On a transparent background.
raster::Pixmap draw(const std::string& file, std::optional<uint16_t> width = {}) {
  return render_file(file, {.width = width, .background = {}}).value();
}

constexpr std::string_view kFillWithPattern = "/Pattern cs /P scn 0 0 200 200 re f";
// The 0 bits of an image mask paint, so 0F F0 fills the left half of the upper row and the right
// half of the lower one. The top left corner is thus painted.
constexpr std::string_view kStencil = "BI /IM true /W 8 /H 2 /BPC 1 /F /AHx ID 0FF0> EI";

// A line of width 0 comes out one pixel wide at either scale, so its area equals its length in
// pixels. The dotted line has about 114 dots, 0.88 apart; each is widened to a pixel across but
// stays 0.07 long, and 114 * 0.07 is about 8.
TEST(Renderer, KeepsStrokesVisible) {
  const std::string hairline = "0 w 0 50 m 100 50 l S";
  EXPECT_NEAR(painted_area(draw(page(hairline))), 100, 1);
  EXPECT_NEAR(painted_area(draw(page("2 0 0 2 0 0 cm " + hairline))), 200, 1);
  // Dots stay as short as they are.
  EXPECT_NEAR(painted_area(draw(page("1 J 0.07 w [0 0.88] 0 d 0 50 m 100 50 l S"))), 8, 1);

  // Two rows of lines in a pattern are as thin as they say, and a pixel wide if they leave it open.
  const auto hatched = [](std::string_view width) {
    // The matrix makes a cell 100 pixels wide, so the page shows two rows of lines, each 200 long.
    // A width of 0.005 is half a pixel, which gives 2 * 200 * 0.5 = 200; a width of 0 becomes a
    // whole pixel and gives 400.
    const std::string cell = tiling("/BBox [0 0 1 1] /XStep 1 /YStep 1 /Matrix [100 0 0 100 0 0]",
                                    std::string(width) + " w 0 0.5 m 1 0.5 l S");
    return painted_area(draw(page(kFillWithPattern, {cell})));
  };
  EXPECT_NEAR(hatched("0.005"), 200, 2);
  EXPECT_NEAR(hatched("0"), 400, 2);
}

TEST(Renderer, ShowsDamagedGlyphsInEveryMode) {
  using namespace pdf_interpret::font;
  const auto area = [](std::string_view file, std::string_view text) {
    const std::string font = "/Subtype /Type1 /FontDescriptor << /FontFile3 ";
    return painted_area(draw(page_with_font(font + std::string(file) + " >>", text)));
  };
  // Small and large fills, an outline (1 Tr) and a clip (7 Tr). Text that only clips paints
  // nothing, so a rectangle over the page follows to make its shape visible.
  for (const std::string_view text : {
           "BT /F 50 Tf 20 20 Td (A) Tj ET",
           "BT /F 250 Tf 20 20 Td (A) Tj ET",
           "BT /F 50 Tf 1 Tr 20 20 Td (A) Tj ET",
           "BT /F 50 Tf 7 Tr 20 20 Td (A) Tj ET 0 0 200 200 re f",
       }) {
    const double expected = area("@(no font)@", text);
    EXPECT_NEAR(area(damaged_font("Cff"), text), expected, expected / 20) << text;
  }
}

// A box or step given backwards counts as its positive form, and a box narrower than the step cuts
// the cell and leaves a gap. Where the box is wider, neighbours overlap: a mark at 7 with step 3
// shows at 1, 4, 7 and 10. A step of 2.3 must leave no seams. The last three cases have sizes at
// which a tile at full scale, or drawing cell by cell, would be far too large or too slow.
TEST(Renderer, RepeatsPatternCells) {
  const struct {
    const char* geometry;
    const char* cell;
    const char* expected;
  } cases[] = {
      {"/BBox [0 0 4 4] /XStep 4 /YStep 4", "0 0 1 4 re f", "#...#...#..."},
      {"/BBox [4 4 0 0] /XStep -4 /YStep -4", "0 0 1 4 re f", "#...#...#..."},
      {"/BBox [0 0 2 4] /XStep 5 /YStep 4", "0 0 9 4 re f", "##...##...##"},
      {"/BBox [-1 0 9 4] /XStep 3 /YStep 4", "7 0 1 4 re f", ".#..#..#..#."},
      {"/BBox [0 0 2.3 2.3] /XStep 2.3 /YStep 2.3", "0 0 3 3 re f", "############"},
      {"/BBox [2 0 5 200] /XStep 999999999 /YStep 999999999", "0 0 4 200 re f", "..##........"},
      {"/BBox [-30000 -30000 30000 30000] /XStep 60000 /YStep 60000", "3 0 1 200 re f",
       "...#........"},
      {"/BBox [0 0 30000 30000] /XStep 0.01 /YStep 0.01", "0 0 30000 30000 re f", "############"},
  };
  for (const auto& c : cases) {
    // The width cuts the page off after 12 columns and does not scale it, so each character stands
    // for one point.
    EXPECT_EQ(sketch(draw(page(kFillWithPattern, {tiling(c.geometry, c.cell)}), 12), 100),
              c.expected)
        << c.geometry;
  }
}

TEST(Renderer, AppliesAlphaOnce) {
  const std::string box = "/BBox [0 0 4 4] /XStep 4 /YStep 4";
  const std::string stencil = "0 0 0 rg 200 0 0 200 0 0 cm " + std::string(kStencil);
  // Each file paints black through an intermediate picture: a stencil, two kinds of tile, a group
  // and a glyph. Half opacity gives an alpha of 0x80; applied again on the way to the page, it
  // would give about 0x40. The group paints its square twice, so opacity applied to each shape
  // instead of the whole would give about 0xBF.
  const std::string files[] = {
      page("/Half gs " + stencil),
      page("/Half gs /Pattern cs /P scn 0 0 200 200 re f", {tiling(box, "0 0 4 4 re f")}),
      page("/Half gs /Tint cs 0 0 0 /P scn 0 0 200 200 re f", {tiling(box, "0 0 4 4 re f", 2)}),
      page("/Half gs /X Do", {group("0 0 200 200 re f 0 0 200 200 re f")}),
      page("/Half gs BT /T 100 Tf 0 100 Td (a) Tj ET",
           type3_font("10 0 0 0 8 8 d1 8 0 0 8 0 0 cm " + std::string(kStencil))),
  };
  for (const std::string& file : files) {
    EXPECT_EQ(*draw(file).at(10, 10), 0x80000000) << &file - files;
  }
}

TEST(Renderer, HighlightsWithoutHidingWhatIsMarked) {
  const std::string_view marker = "/Mul gs 1 1 0 rg 0 0 200 200 re f";
  const raster::Pixel yellow = raster::premultiply(255, 255, 0);
  const struct {
    const char* content;
    std::vector<std::string> objects;
    // Multiplying yellow with the black below leaves black, but only if the group can see it. An
    // isolated group multiplies with nothing and then covers the text in plain yellow. In the last
    // case the isolated group is itself multiplied as a whole, so the text shows again.
    raster::Pixel on_text, beside_it;
  } cases[] = {
      {"/X Do", {group(marker, false)}, raster::kBlack, yellow},
      {"/X Do", {group(marker)}, yellow, yellow},
      {"/Half gs /X Do",
       {group("/Y Do", false), group(marker, false)},
       raster::kBlack,
       raster::scale(yellow, 128)},
      {"/X Do", {group("/Mul gs /Y Do", false), group(marker)}, raster::kBlack, yellow},
  };
  for (const auto& c : cases) {
    const auto pixels = draw(page("0 g 0 0 100 200 re f " + std::string(c.content), c.objects));
    EXPECT_EQ(*pixels.at(50, 50), c.on_text) << &c - cases;
    EXPECT_EQ(*pixels.at(150, 50), c.beside_it) << &c - cases;
  }
}

TEST(Renderer, ShowsShapeGlyphsWithWhatTheyInherit) {
  // The second glyph lies on the same part of a pixel as the first.
  const auto area = [](const std::string& first, const std::string& second, const char* procedure) {
    return painted_area(
        draw(page(first + " BT /T 8 Tf 20 20 Td (a) Tj 50 0 Td " + second + " (a) Tj ET",
                  type3_font(procedure))));
  };
  // The procedure sets no line width, so each glyph takes that of the text around it. Reusing the
  // first glyph's coverage for the second would give 32 instead of 64.
  EXPECT_NEAR(area("2 w", "6 w", "10 0 0 0 8 8 d1 0 4 m 8 4 l S"), 8 * 2 + 8 * 6, 1);

  const char* const text = "10 0 0 0 8 8 d1 BT /F 20 Tf (H) Tj ET";
  EXPECT_NEAR(area("/Half gs", "", text), 0.5 * area("", "", text), 2);
}

TEST(Renderer, ShowsShapesAsFarAsTheirOpacityAndMaskAllow) {
  const std::string resources =
      "/Resources << /ExtGState << /Dim << /SMask << /S /Luminosity /G 5 0 R >> >>"
      " /Half << /ca 0.5 >> >> >>";
  const std::string mask = group("0.2 g 0 0 200 200 re f");
  const struct {
    std::string_view inside, outside;
    double alpha;
  } cases[] = {{"", "", 255},
               {"/Dim gs", "", 51},
               {"/Half gs", "", 127.5},
               {"/Half gs /Dim gs", "/Half gs", 12.75}};
  for (const auto& c : cases) {
    const std::string content = std::string(c.inside) + " 0 0 200 200 re f";
    // At size 1 the square of 200 units covers 25 points, enough to reach the pixel checked below,
    // though the box given to d1 covers just one point.
    const std::vector<std::string> font = {type3_font("")[0],
                                           stream(resources, "10 0 0 0 8 8 d1 " + content), mask};
    // The null object keeps the mask at number 5, where the resources expect it.
    const std::vector<std::string> pattern = {
        tiling("/BBox [0 0 200 200] /XStep 200 /YStep 200 " + resources, content, 2), "null", mask};
    const std::string files[] = {
        page(std::string(c.outside) + " BT /T 1 Tf (a) Tj ET", font),
        page(std::string(c.outside) + " BT /T 300 Tf (a) Tj ET", font),
        page(std::string(c.outside) + " /Tint cs 0 0 0 /P scn 0 0 200 200 re f", pattern)};
    for (const std::string& file : files) {
      EXPECT_NEAR(raster::alpha_of(*draw(file).at(5, 195)), c.alpha, 1)
          << c.inside << c.outside << &file - files;
    }
  }
}

// The group paints grey 0.2, or 51 of 255, on its left half. On the right the backdrop decides:
// black hides, the white of /Lit shows all. /Inv goes by alpha, so the painted half is hidden. The
// lower half of the page is drawn after Q and must be free of the mask.
TEST(Renderer, PaintsThroughSoftMasks) {
  const struct {
    const char* mask;
    int on_grey, beside_it;
  } cases[] = {{"/Lum", 51, 0}, {"/Lit", 51, 255}, {"/Inv", 0, 255}};
  for (const auto& c : cases) {
    const auto pixels =
        draw(page("q " + std::string(c.mask) + " gs 0 100 200 100 re f Q 0 0 200 100 re f",
                  {group("0.2 g 0 0 100 200 re f")}));
    EXPECT_EQ(raster::alpha_of(*pixels.at(50, 50)), c.on_grey) << c.mask;
    EXPECT_EQ(raster::alpha_of(*pixels.at(150, 50)), c.beside_it) << c.mask;
    EXPECT_EQ(*pixels.at(50, 150), raster::kBlack) << c.mask;
  }
}

TEST(Renderer, EndsOnContentThatUsesItself) {
  // Both fills with the pattern itself must paint nothing, which leaves the bar of one column in
  // four. If they fell back to black, the row would be solid.
  const std::string pattern = stream(
      "/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 4 4] /XStep 4 /YStep 4"
      " /Resources << /Pattern << /P 3 0 R >> >>",
      "0 0 1 4 re f /Pattern cs /P scn 0 0 4 4 re f 0 0 3 4 re f");
  EXPECT_EQ(sketch(draw(page(kFillWithPattern, {pattern}), 8), 0), "#...#...");
  // Only the first square counts, 10 * 10 = 100; the larger one is drawn under the mask that is
  // still being made.
  EXPECT_NEAR(painted_area(draw(page("/Lum gs 0 0 200 200 re f",
                                     {group("1 g 0 0 10 10 re f /Lum gs 0 0 20 20 re f")}))),
              100, 1);
  EXPECT_NEAR(
      painted_area(draw(page("BT /T 8 Tf (a) Tj ET",
                             type3_font("10 0 0 0 8 8 d1 0 0 8 8 re f BT /T 8 Tf (a) Tj ET")))),
      64, 1);
}

TEST(Renderer, EnlargesSamplesAsBoxesUnlessTheyAreMeantToBlend) {
  // The levels begin with a zero byte, at which a plain C string would end, hence the sv literals.
  const auto image = [](std::string_view entries, std::string_view levels) {
    return stream(
        "/Subtype /Image /Width 2 /Height 1 /ColorSpace /DeviceGray /BitsPerComponent 8 " +
            std::string(entries),
        levels);
  };
  using namespace std::literals;
  // Each sample covers 100 pixels, with centres at 50 and 150. The centre of pixel 95 is at 95.5,
  // so blending gives 0.455 * 200 = 91 and boxes give 0.
  const std::string place = "200 0 0 200 0 0 cm ";
  // Just before the second sample begins. Blended, 45.5% of that show.
  const auto drawn = [&](std::string_view content, const std::vector<std::string>& objects) {
    return *draw(page(std::string(content), objects)).at(95, 100);
  };
  EXPECT_EQ(raster::red_of(drawn(place + "/X Do", {image("", "\0\xC8"sv)})), 0);
  EXPECT_NEAR(raster::red_of(drawn(place + "/X Do", {image("/Interpolate true", "\0\xC8"sv)})), 91,
              1);
  EXPECT_NEAR(raster::alpha_of(
                  drawn(place + "/X Do", {image("/SMask 4 0 R", "\0\0"sv), image("", "\0\xC8"sv)})),
              91, 1);
  // A soft mask with nothing between 0 and 255 keeps its hard edge, unlike the one above with a
  // level of 200.
  EXPECT_EQ(raster::alpha_of(
                drawn(place + "/X Do", {image("/SMask 4 0 R", "\0\0"sv), image("", "\0\xFF"sv)})),
            0);
  EXPECT_NEAR(raster::alpha_of(drawn("/Lum gs 0 0 200 200 re f",
                                     {group(place + "/Y Do"), image("", "\0\xC8"sv)})),
              91, 1);
}

// The share of 4 by 4 blocks whose mean colour is far from that in a PPM file.
double share_that_differs(const raster::Pixmap& ours, std::string_view ppm) {
  // Counting from the end skips the header of the PPM. Both pictures must have the same size.
  const std::string_view rgb = ppm.substr(ppm.size() - 3 * ours.area().size());
  const int columns = ours.width() / 4;
  // Width and height must be multiples of 4, or the last blocks would have no sums.
  std::vector<std::array<int, 3>> sums(ours.area().size() / 16);
  for (size_t i = 0; i < ours.area().size(); ++i) {
    // Row of blocks first, then column: with a width of 400, pixel 2005 is at row 5, column 5, so
    // it belongs to block 1 * 100 + 1 = 101.
    auto& sum = sums[i / ours.width() / 4 * columns + i % ours.width() / 4];
    for (size_t k = 0; k < 3; ++k) {
      // The differences keep their sign, so that small shifts within a block cancel out. Our
      // fourth byte, alpha, is ignored.
      sum[k] += ours.bytes()[4 * i + k] - static_cast<uint8_t>(rgb[3 * i + k]);
    }
  }
  const auto is_far = [](const auto& sum) {
    // A sum over 16 pixels, so a block is far off when the mean of a channel differs by more than
    // 48 levels.
    return std::ranges::any_of(sum, [](int difference) { return std::abs(difference) > 16 * 48; });
  };
  return 1.0 * std::ranges::count_if(sums, is_far) / sums.size();
}

// Needs mutool to run. The pictures are 400 by 400 pixels, or 10000 blocks, so a tolerance of
// 0.002 allows fewer than 20 blocks to differ, and kRoughly fewer than 150.
TEST(Renderer, AgreesWithAnIndependentTool) {
  const std::string shading =
      "<< /PatternType 2 /Shading << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [20 0 180 0]"
      " /BBox [0 40 200 200] /Extend [true true]"
      " /Function << /FunctionType 2 /Domain [0 1] /C0 [1 0 0] /C1 [0 0 1] /N 1 >> >> >>";
  // The tool has another face for Helvetica, and rounds the places of tiles.
  constexpr double kRoughly = 0.015;
  const struct {
    std::string file;
    double tolerance = 0.002;
  } cases[] = {
      {page("12 w 1 J 1 j [30 25] 7 d 20 20 m 60 300 140 -100 180 180 c 30 170 l S")},
      {page("100 10 m 160 190 l 10 75 l 190 75 l 40 190 l W* n 0 0.5 0 rg 0 0 130 200 re f")},
      {page("1 1 0 rg 20 20 120 120 re f /Mul gs 0 1 1 rg 60 60 120 120 re f")},
      {page("/Pattern CS /P SCN 30 w 40 20 m 100 120 l 160 20 l S", {shading})},
      {page("/Pattern cs /P scn BT /F 90 Tf 5 60 Td (Wig) Tj ET", {shading}), kRoughly},
      {page(kFillWithPattern,
            {tiling("/BBox [0 0 30 30] /XStep 40 /YStep 35 /Matrix [0.8 0.6 -0.6 0.8 5 9]",
                    "1 0 0 rg 0 0 m 30 0 l 0 30 l f")}),
       kRoughly},
      {page("BT /F 14 Tf 10 170 Td (Sphinx of black quartz) Tj 0.8 0.6 -0.6 0.8 30 20 Tm (judge my "
            "vow) Tj"
            " /F 70 Tf 1 Tr 2 w 1 0 0 1 90 20 Tm (Ok) Tj ET"),
       kRoughly / 2},
      {page("0 0 1 rg BT /T 24 Tf 10 90 Td (aaa) Tj ET",
            type3_font("10 0 0 0 8 8 d1 0 0 m 8 0 l 0 8 l f"))},
      {page("BT /T 24 Tf 10 90 Td (aaa) Tj ET",
            type3_font("10 0 d0 1 0 0 rg 0 0 m 8 0 l 0 8 l f"))},
  };
  const fixtures::Workspace folder;
  for (const auto& c : cases) {
    folder.write("page.pdf", c.file);
    folder.run("mutool draw -q -r 144 -o page.ppm page.pdf 2>&1");
    // A scale of 2 matches the 144 dots per inch above, as a point is 1/72 inch. draw() would not
    // do here: its background is transparent, which a PPM cannot express.
    const auto ours = render_file(c.file, {.x_scale = 2, .y_scale = 2});
    EXPECT_LT(share_that_differs(*ours, folder.read("page.ppm")), c.tolerance) << &c - cases;
  }
}

}  // namespace
}  // namespace pdf_render
