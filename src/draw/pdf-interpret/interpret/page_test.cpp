/*
 * Checks the page transform with a single point under each rotation, and the choice and placement
 * of annotation appearances through the logged device calls. The appearance cases share a set of
 * forms, built once and copied for each page.
 */
#include "draw/pdf-interpret/interpret/page.h"

#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "draw/pdf-interpret/testing/recording_device.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_interpret {
namespace {

using fixtures::ref;
using geometry::Point;

// The crop box starts at -10 and is cut off at the page's edge, leaving 100 by 50. Turned by 90
// degrees the page is 50 by 100, so the point's y is 3 from the top, or 100 - 3 = 97 from the
// bottom.
TEST(Page, MapsTheVisibleBoxUnderEachRotation) {
  // The visible box is [0 20 100 70]; the point lies 3 right of and 5 above its corner.
  const struct {
    int rotation;
    Point y_up, y_down;
  } cases[] = {{0, {3, 5}, {3, 45}},
               {90, {5, 97}, {5, 3}},
               {180, {97, 45}, {97, 5}},
               {270, {45, 3}, {45, 97}}};
  for (const auto& c : cases) {
    fixtures::PdfBuilder pdf;
    pdf.add_page("", "", "/CropBox [-10 20 100 70] /Rotate " + std::to_string(c.rotation));
    const auto document = pdf_syntax::open_pdf(pdf.build());
    const Point point{3, 25};
    EXPECT_EQ(initial_transform(document.pages()[0], false) * point, c.y_up) << c.rotation;
    EXPECT_EQ(initial_transform(document.pages()[0], true) * point, c.y_down) << c.rotation;
  }
}

TEST(Page, ChoosesAndPlacesAppearances) {
  fixtures::PdfBuilder base;
  const auto form = [&](const std::string& entries, const std::string& color) {
    return ref(base.add_stream(entries, color + " rg 10 10 10 10 re f"));
  };
  const std::string red = form("/BBox [10 10 110 60]", "1 0 0");
  const std::string blue = form("/BBox [10 10 110 60]", "0 0 1");
  // The matrix turns the box into [-50 0 0 100], which the 200 by 200 rectangle stretches by 4 and
  // 2 and shifts right by 200. The square's x range of -20 to -10 becomes 120 to 160.
  const std::string turned = form("/BBox [0 0 100 50] /Matrix [0 1 -1 0 0 0]", "0 0 0");
  // A box without width cannot be stretched, so nothing is drawn.
  const std::string flat = form("/BBox [0 0 0 50]", "0 0 0");
  const std::string plain = "/AP << /N " + red + " >> ";
  const std::string states = "/AP << /N << /Yes " + red + " /Off " + blue + " >> >> ";
  const std::string in_red = "fill [0 0 20 40] #ff0000ff";
  const std::string in_blue = "fill [0 0 20 40] #0000ffff";
  const struct {
    std::string entries, calls;
    InterpreterSettings settings;
  } cases[] = {
      {plain + "/F 32 /AS /Off /Parent << /FT /Sig >>", in_red},
      {plain + "/F 6", ""},
      {plain + "/FT /Sig", ""},
      {plain + "/FT /Sig", in_red, {.skip_signature_widgets = false}},
      {plain, "", {.render_annotations = false}},
      {states + "/AS /Off /V /Yes", in_blue},
      {states + "/AS /Maybe /V /Yes", ""},
      {states + "/V /Other /Parent << /V /Yes >>", in_red},
      {"/AP << /N " + turned + " >>", "fill [120 20 160 40] #000000ff"},
      {"/AP << /N " + flat + " >>", ""},
  };
  for (const auto& c : cases) {
    fixtures::PdfBuilder pdf = base;
    // The scale by 5 must not carry over to the annotation, and the null and the dangling
    // reference in /Annots must not keep the one after them from being drawn.
    pdf.add_page("5 0 0 5 0 0 cm", "",
                 "/Annots [null 99 0 R << /Rect [0 0 200 200] " + c.entries + " >>]");
    EXPECT_EQ(trace(pdf.build(), c.settings), c.calls) << c.entries;
  }
}

}  // namespace
}  // namespace pdf_interpret
