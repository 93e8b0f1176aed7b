/*
 * Tests gradients and meshes from the PDF source of a shading to the pixels it paints. Small
 * builders write shading objects as text, TestObjects reads them back through the parser, and the
 * pixel helpers encode the resulting pattern and evaluate it. One test compares whole pictures
 * with two other renderers; the rest check single pixels, or the triangles and patches that were
 * read.
 */
#include "draw/pdf-interpret/shading/shading.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "draw/pdf-interpret/testing/objects.h"

namespace pdf_interpret {
namespace {

using geometry::Affine;
using Objects = std::vector<std::string>;

constexpr int kSize = 128;
constexpr Rgba8 kClear;
constexpr Rgba8 kRed{255, 0, 0, 255};
constexpr Rgba8 kGreen{0, 255, 0, 255};
constexpr Rgba8 kBlue{0, 0, 255, 255};

const std::string kRedToBlue = "<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [1 0 0] /C1 [0 0 1] >>";

std::string gradient(int type, std::string_view entries, std::string_view function = kRedToBlue) {
  return fmt::format("<< /ShadingType {} /ColorSpace /DeviceRGB /Function {} {} >>", type, function,
                     entries);
}

// Every field is a byte, and a coordinate is its own value.
std::string mesh(int type, std::string_view hex, std::string_view entries = "") {
  // The caller's entries follow the defaults, and some tests repeat a key there, such as /Decode,
  // which relies on the later one counting. Type 5 data carries no flags, although /BitsPerFlag is
  // written for it too.
  return fixtures::stream(
      fmt::format("/ShadingType {} /ColorSpace /DeviceRGB /BitsPerFlag 8 /BitsPerCoordinate 8 "
                  "/BitsPerComponent 8 /Decode [0 255 0 255 0 1 0 1 0 1] {}",
                  type, entries),
      fixtures::from_hex(hex));
}

// Each vertex is a flag, x, y and an RGB colour: the first is flag 0 at (8, 8) in red.
const std::string kTriangle = "00 0808 FF0000  00 7010 00FF00  00 1860 0000FF ";
// Flag 0 and the twelve boundary points of a patch, whose corners are (16, 16), (16, 112), (64,
// 112) and (64, 16). The four corner colours must follow.
const std::string kBoundary = "00 1010 0430 1C50 1070 2060 3078 4070 5050 3030 4010 3004 201C ";
const std::string kCorners = "FF0000 00FF00 0000FF FFFF00 ";

Rgba8 pixel_at(const EncodedShadingPattern& encoded, int x, int y) {
  std::array<uint8_t, 4> bytes;
  encoded.eval_row(x, y, bytes);
  return std::bit_cast<Rgba8>(bytes);
}

Rgba8 pixel_at(const ShadingPattern& pattern, int x, int y) {
  // Adding 0.0 makes the coordinates doubles, since braces do not allow narrowing from int.
  return pixel_at(pattern.encode({x + 0.0, y + 0.0, x + 1.0, y + 1.0}), x, y);
}

// The temporary TestObjects and its open PDF are gone on return, so the pattern must not depend on
// them.
ShadingPattern pattern(const std::string& object, const Affine& matrix = {}) {
  return TestObjects({object}).shading_pattern(matrix);
}

Mesh read(const std::string& object) { return std::get<Mesh>(pattern(object).shading->type); }

// The RGB bytes of a white page with the shading on it.
std::vector<int> render(const Objects& objects) {
  // PDF has y pointing up, while row 0 of the picture is the top one, hence the flip.
  const auto encoded =
      TestObjects(objects).shading_pattern({1, 0, 0, -1, 0, kSize}).encode({0, 0, kSize, kSize});
  std::vector<int> picture;
  std::array<uint8_t, 4 * kSize> row;
  for (int y = 0; y < kSize; ++y) {
    encoded.eval_row(0, y, row);
    for (size_t i = 0; i < row.size(); ++i) {
      // Colours are premultiplied, so white shows through by 255 minus alpha, which `i | 3` finds
      // in the same pixel. Half-opaque red (128, 0, 0, 128) becomes (255, 127, 127).
      if (i % 4 != 3) picture.push_back(row[i] + 255 - row[i | 3]);
    }
  }
  return picture;
}

TEST(Shading, AgreesWithOtherRenderers) {
  const Objects cases[] = {
      {gradient(1, "/Matrix [90 20 -10 80 20 10]", "4 0 R"),
       fixtures::stream("/FunctionType 4 /Domain [0 1 0 1] /Range [0 1 0 1 0 1]", "{2 copy mul}")},
      {gradient(2, "/Coords [20 30 100 90] /Extend [true false] /Domain [0.2 0.9]")},
      {gradient(3, "/Coords [50 60 5 64 64 55] /Extend [true false]")},
      {gradient(3, "/Coords [30 30 8 90 80 25] /Extend [true true]")},
      {gradient(3, "/Coords [40 64 0 80 64 40]")},
      {mesh(4, kTriangle + "01 7878 FFFF00  02 7F20 000000")},
      {mesh(4, "00 0808 00  00 7010 FF  00 1870 80",
            "/Decode [0 255 0 255 0 1] /Function " + kRedToBlue)},
      {mesh(5, "0808 FF0000 4010 00FF00 7808 0000FF 1070 000000 4060 FFFF00 7878 FF00FF",
            "/VerticesPerRow 3")},
      {mesh(6, kBoundary + kCorners + "02 5010 6010 7010 7030 7050 7070 6070 5070 000000 00FFFF")},
      {mesh(7, kBoundary + "2828 1840 2860 3838 " + kCorners)},
  };
  for (const Objects& objects : cases) {
    const auto theirs = render_with_other_tools(objects, "/Shading << /S 3 0 R >>", "/S sh", kSize);
    const std::vector<int> ours = render(objects);
    int painted = 0;
    int different = 0;
    for (size_t i = 0; i < ours.size(); ++i) {
      // A byte counts as different only if it is more than 8 away from both tools. The cast is
      // needed because char may be signed.
      const auto is_off = [&](const std::string& picture) {
        return std::abs(ours[i] - static_cast<uint8_t>(picture[i])) > 8;
      };
      painted += ours[i] != 255;
      different += is_off(theirs[0]) && is_off(theirs[1]);
    }
    // The tools differ from each other along the edges.
    EXPECT_LT(different, painted / 25) << objects[0].substr(0, 160);
  }
}

TEST(Shading, AppliesBackgroundOpacityAndTransferFunction) {
  // Pixel 0 is sampled at its centre, 0.5, exactly the start of the axis. Pixel 10 is sampled at
  // 10.5, past the end, where only the background is left.
  ShadingPattern axial = pattern(gradient(2, "/Coords [0.5 0 9.5 0] /Background [0 1 0]"));
  EXPECT_EQ(pixel_at(axial, 0, 0), kRed);
  EXPECT_EQ(pixel_at(axial, 10, 0), kGreen);
  axial.paints_background = false;
  axial.opacity = 0.5;
  axial.transfer_function = ActiveTransferFunction::create(
      TestObjects({"<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [1] /C1 [0] >>"}).get(),
      ignore_warning);
  // The transfer function inverts red to (0, 255, 255), and opacity 0.5 then scales colour and
  // alpha alike to 128.
  EXPECT_EQ(pixel_at(axial, 0, 0), (Rgba8{0, 128, 128, 128}));
  EXPECT_EQ(pixel_at(axial, 10, 0), kClear);

  EXPECT_EQ(pixel_at(pattern(gradient(2, "/Coords [1 1 1 1] /Background [0 1 0]")), 5, 5), kClear);
  // This matrix flattens the plane to a line and has no inverse, so nothing can be painted.
  EXPECT_EQ(pixel_at(pattern(gradient(2, "/Coords [0 0 9 9]"), Affine::scale(1, 0)), 0, 0), kClear);
}

TEST(Shading, KeepsAHardStopWithinAPixelAtAnyScale) {
  // /Encode pins the first part to input 0 and the second to input 1, so the colour is red up to
  // 0.3 and blue from there, with no blend.
  const std::string step =
      "<< /FunctionType 3 /Domain [0 1] /Bounds [0.3] /Encode [0 0 1 1] /Functions [" + kRedToBlue +
      kRedToBlue + "] >>";
  for (const int length : {100, 30000, 1000000}) {
    for (const auto& object : {gradient(2, "/Coords [0 0 0.001 0]", step),
                               gradient(3, "/Coords [0 0 0 0 0 0.001]", step)}) {
      // The gradient is `length` pixels long. At 100 the jump lies at 30, between the tested
      // pixels 28 and 31. At 1000000 even the largest ramp table has one step for about 15 pixels,
      // so a plain lookup could miss the jump by several pixels.
      const ShadingPattern scaled = pattern(object, Affine::scale(1000.0 * length));
      EXPECT_EQ(pixel_at(scaled, length / 10 * 3 - 2, 0), kRed) << length;
      EXPECT_EQ(pixel_at(scaled, length / 10 * 3 + 1, 0), kBlue) << length;
    }
  }
}

TEST(Mesh, KeepsWhatIsCompleteOfDamagedData) {
  using Triangles = std::vector<std::array<uint32_t, 3>>;
  // Flag 1 continues from the last two vertices of the triangle before, flag 2 from its first and
  // last: after {1, 2, 3} that gives {1, 3, 4}. The final flag 0 starts a triangle that never gets
  // its other vertices, so it is dropped.
  EXPECT_EQ(read(mesh(4, kTriangle + "01 0101 000000  02 0202 000000  00 0303 000000")).triangles,
            (Triangles{{0, 1, 2}, {1, 2, 3}, {1, 3, 4}}));
  // 70 hex digits are 35 bytes, or seven vertices of five bytes: two full rows of three and one
  // left over. Two cells of two triangles each make four.
  EXPECT_EQ(read(mesh(5, std::string(7 * 10, '1'), "/VerticesPerRow 3")).triangles.size(), 4U);
  EXPECT_EQ(read(mesh(6, kBoundary + kCorners + kBoundary)).patches.size(), 1U);
  // Six bits of padding follow the patch.
  EXPECT_EQ(read(mesh(6, kBoundary + kCorners, "/BitsPerFlag 2")).patches.size(), 1U);

  // In order: a continuation with nothing before it, a patch that ends after its flag, a lattice
  // without /VerticesPerRow, coordinates of zero bits, and a /Decode that is too short. The
  // expected exception is the one shading_pattern throws when no shading could be created.
  for (const auto& object :
       {mesh(4, "01 0101 000000"), mesh(6, "01"), mesh(5, kTriangle),
        mesh(4, kTriangle, "/BitsPerCoordinate 0"), mesh(4, kTriangle, "/Decode [0 1 0]")}) {
    EXPECT_THROW(read(object), std::invalid_argument) << object;
  }
}

TEST(Mesh, IsSampledAtPixelCentersWithLaterTrianglesOnTop) {
  const ShadingPattern triangles = pattern(mesh(4,
                                                "00 0000 000000  00 0A00 C80000  00 000A 00C800  "
                                                "00 0500 0000FF  00 0900 0000FF  00 0504 0000FF"));
  // The centre (0.5, 2.5) lies outside the blue triangle. Over legs of length 10 it gets 0.5 / 10
  // of red 200 and 2.5 / 10 of green 200.
  EXPECT_EQ(pixel_at(triangles, 0, 2), (Rgba8{10, 50, 0, 255}));
  EXPECT_EQ(pixel_at(triangles, 6, 0), kBlue);
  EXPECT_EQ(pixel_at(triangles, -1, 0), kClear);
}

TEST(Mesh, CostsOnlyThePaintedAreaWhenHuge) {
  for (const auto& object : {mesh(4, kTriangle), mesh(6, kBoundary + kCorners)}) {
    // Mesh point (40, 40) lands on the device origin, so pixel 250 is still within a thousandth of
    // a unit of it and must have its colour. No time is measured: visiting every pixel of the
    // scaled mesh, about 1e8 on a side, would simply not finish.
    const Affine huge = Affine::scale(1e6) * Affine::translate(-40, -40);
    const Rgba8 color = pixel_at(pattern(object, huge).encode({0, 0, 500, 500}), 250, 250);
    const Rgba8 expected = pixel_at(pattern(object, Affine::translate(0.5, 0.5)), 40, 40);
    EXPECT_EQ(color.a, 255);
    EXPECT_NEAR(color.r, expected.r, 2);
    EXPECT_EQ(pixel_at(pattern(object, Affine::translate(1e12 + 0.5, 1e12 + 0.5)), 0, 0), kClear);
  }
}

TEST(Mesh, LeavesNoGapBetweenPatchesWithDifferentGrids) {
  // Flag 2 joins the new patch to the curved edge from (64, 112) to (64, 16). It is much wider
  // than the first, and the pixels scanned below lie on both sides of that edge.
  const std::string pair =
      mesh(6, kBoundary + kCorners + "02 7010 A010 F010 F030 F050 F070 A070 7070 FFFF00 0000FF");
  for (double scale = 0.1; scale < 2; scale *= 1.05) {
    const auto encoded = pattern(pair, Affine::scale(scale)).encode({0, 0, 512, 256});
    int gaps = 0;
    for (int y = 0x24 * scale; y < 0x60 * scale; ++y) {
      for (int x = 0x28 * scale; x < 0x60 * scale; ++x) gaps += pixel_at(encoded, x, y).a == 0;
    }
    EXPECT_EQ(gaps, 0) << scale;
  }
}

}  // namespace
}  // namespace pdf_interpret
