/*
 * Draws small images with known samples and compares the finished pixels with values worked out by
 * hand or as a plain mean. The placements keep, exchange and slant the axes, so that all three
 * ways to build a shader are taken, and alpha planes of the same and of another size and a stencil
 * are drawn too. A plane made by the helper only borrows its bytes, so these have to outlive the
 * drawing.
 */
#include "base/raster/image/image.h"

#include <gtest/gtest.h>

#include "base/raster/canvas.h"
#include "base/raster/image/sampler.h"
#include "base/raster/testing/pixels.h"

namespace raster {
namespace {

using geometry::Affine;
using support::ByteVector;

// The stride follows from the data, which therefore has to hold whole rows: five samples of one
// bit take a full byte.
Plane plane(const ByteVector& data, int width, int height, SampleFormat format) {
  return {data.data(), data.size() / height, width, height, format};
}

Pixmap drawn(const Image& image, const Affine& placement, int width, int height,
             Edges edges = Edges::Hard) {
  Canvas canvas({0, 0, width, height});
  draw_image(canvas, image, placement, edges);
  return canvas.finish();
}

std::vector<Pixel> values(const Pixmap& pixels) {
  return {pixels.values().begin(), pixels.values().end()};
}
Pixel grey(uint8_t level) { return premultiply(level, level, level); }

TEST(Image, KeepsSamplesExactInEveryOrientation) {
  const ByteVector rgb{255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255};
  const Image image{plane(rgb, 2, 2, SampleFormat::Rgb8)};
  // In order: upright, mirrored across, mirrored down, turned by a quarter, fitted to whole
  // pixels, and without an inverse, which draws nothing. In the quarter turn the lower row of
  // samples comes out as the left column.
  const struct {
    Affine placement;
    std::vector<Pixel> expected;
  } cases[] = {
      {{2, 0, 0, 2, 0, 0}, {kRed, kGreen, kBlue, kWhite}},
      {{-2, 0, 0, 2, 2, 0}, {kGreen, kRed, kWhite, kBlue}},
      {{2, 0, 0, -2, 0, 2}, {kBlue, kWhite, kRed, kGreen}},
      {{0, 2, -2, 0, 2, 0}, {kBlue, kRed, kWhite, kGreen}},
      // Stretched to the pixels that it touches.
      {{1.5, 0, 0, 1.2, 0.3, 0.4}, {kRed, kGreen, kBlue, kWhite}},
      {{0, 0, 0, 2, 0, 0}, {0, 0, 0, 0}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(values(drawn(image, c.placement, 2, 2)), c.expected) << &c - cases;
  }
}

TEST(Image, AveragesWhenReducedInEveryFormat) {
  // Noise, against the plain mean of each block. The first three columns of pixels are cut off.
  constexpr int kSide = 120;
  // A side of 120 is a multiple of 8, so that each row of bits ends with a byte, and of 2, 3 and
  // 5, so that whole blocks fill it.
  ByteVector bits(kSide * kSide / 8);
  ByteVector levels;
  ByteVector rgb;
  for (size_t i = 0; i < bits.size(); ++i) bits[i] = (i * i * 2654435761U) >> 11;
  // The same samples with a byte for each, so that one set of means serves all formats.
  for (int i = 0; i < kSide * kSide; ++i) {
    levels.push_back((bits[i / 8] << (i % 8)) & 0x80 ? 255 : 0);
  }
  for (const uint8_t level : levels) rgb.insert(rgb.end(), 3, level);

  for (const int block : {2, 3, 5}) {
    const int side = kSide / block;
    for (const Plane& samples : {plane(bits, kSide, kSide, SampleFormat::Bit1),
                                 plane(levels, kSide, kSide, SampleFormat::Gray8),
                                 plane(rgb, kSide, kSide, SampleFormat::Rgb8)}) {
      // The three columns hold 6, 9 or 15 samples, so that what shows begins inside a byte of
      // bits. Moving the result back lets `x` count from the edge of the image.
      const Pixmap pixels =
          drawn({samples}, Affine::translate(-3, 0) * Affine::scale(side), side - 3, side)
              .moved(3, 0);
      for (int y = 0; y < side; ++y) {
        for (int x = 3; x < side; ++x) {
          int sum = 0;
          for (int i = 0; i < block * block; ++i) {
            sum += levels[(y * block + i / block) * kSide + x * block + i % block];
          }
          // The expected mean is cut to a whole number, such as 255 / 4 = 63 for one white sample
          // in four, so a little room is left for rounding.
          ASSERT_LE(distance(*pixels.at(x, y), grey(sum / (block * block))), 2) << block;
        }
      }
    }
  }
}

TEST(Image, InterpolatesWhenEnlargedUnlessTheSamplesAreLarge) {
  const ByteVector levels{0, 200};
  Image image{plane(levels, 2, 1, SampleFormat::Gray8)};
  const auto row = [&](double width, int shown) {
    return values(drawn(image, Affine::scale(width, 1), shown, 1));
  };
  // Samples of 2 pixels blend. The second pixel's centre is a quarter of the way from one sample's
  // centre to the other's, which gives 50.
  EXPECT_EQ(row(4, 4), (std::vector{grey(0), grey(50), grey(150), grey(200)}));
  // Samples of 3.5 pixels are boxes, and the line between them halves the fourth pixel, which
  // gives 100.
  EXPECT_EQ(row(7, 5), (std::vector{grey(0), grey(0), grey(0), grey(100), grey(200)}));
  // The line between the samples falls at 1e5 - 1e5 + 1 = 1, exactly between the two pixels.
  EXPECT_EQ(values(drawn(image, {2e5, 0, 0, 2e5, -1e5 + 1, -1e5}, 2, 1)),
            (std::vector{grey(0), grey(200)}));

  image.color.is_smooth = true;
  // Samples of 4 pixels now blend as well. The third pixel's centre, at 2.5, is an eighth of the
  // way from 2 to 6, which gives 25.
  EXPECT_EQ(row(8, 4), (std::vector{grey(0), grey(0), grey(25), grey(75)}));
  // Only what shows is worked on.
  EXPECT_EQ(*drawn(image, {2e9, 0, 0, 2e9, -1e9, -1e9}, 4, 4).at(1, 1), grey(100));
}

TEST(Image, ShowsLargeSamplesAsBoxesWhenSlanted) {
  const ByteVector checks{0b0100'0000, 0b1000'0000};
  Image image{plane(checks, 2, 2, SampleFormat::Bit1)};
  // A square of 60 pixels, turned about its middle at (50, 50), so that all of it is on the
  // canvas.
  const Affine slant = Affine::translate(50, 50) * Affine::rotate(0.5) *
                       Affine::translate(-30, -30) * Affine::scale(60);
  const auto between = [&] {
    const Pixmap pixels = drawn(image, slant, 100, 100);
    return std::ranges::count_if(
        pixels.values(), [](Pixel pixel) { return red_of(pixel) > 10 && red_of(pixel) < 245; });
  };
  // One or two pixels across the lines between the samples, which are 120 long.
  EXPECT_LT(between(), 250);
  image.color.is_smooth = true;
  // Colours now change over the 30 pixels between the centres of samples, which leaves more than
  // half of the 3600 pixels grey.
  EXPECT_GT(between(), 2000);
}

TEST(Image, WeightsColorByAlpha) {
  const ByteVector rgb{255, 0, 0, 0, 255, 0};
  const ByteVector alpha{255, 0};
  Image image{.color = plane(rgb, 2, 1, SampleFormat::Rgb8),
              .alpha = plane(alpha, 2, 1, SampleFormat::Gray8)};
  // Half of the pixel is red and the other half is hidden, so no green may leak in.
  EXPECT_EQ(*drawn(image, {}, 1, 1).at(0, 0), premultiply(255, 0, 0, 128));

  // Two samples of alpha for each colour: 1 and 0 halve the red, 1 and 1 leave the green whole.
  const ByteVector finer{0b1011'0000};
  image.alpha = plane(finer, 4, 1, SampleFormat::Bit1);
  EXPECT_EQ(values(drawn(image, Affine::scale(2, 1), 2, 1)),
            (std::vector{premultiply(255, 0, 0, 128), kGreen}));
}

TEST(Image, CoversItsAreaWhenSlantedOrSmooth) {
  const ByteVector stripes(200 * 25, 0b1010'1010);
  const Image image{plane(stripes, 200, 200, SampleFormat::Bit1)};
  const Affine slant = Affine::translate(30, 2) * Affine::rotate(0.7) * Affine::scale(25);
  // A pixel is as wide as 8 samples, so the stripes have to merge into their mean.
  const Pixmap pixels = drawn(image, slant, 60, 60, Edges::Smooth);
  EXPECT_NEAR(painted_area(pixels), 625, 1);
  EXPECT_LE(distance(*pixels.at(31, 20), grey(128)), 1);
  // The area is 2.5 by 1.5 pixels. Hard edges would have stretched it to 3 by 2.
  EXPECT_NEAR(painted_area(drawn(image, {2.5, 0, 0, 1.5, 0.3, 0.2}, 4, 4, Edges::Smooth)), 3.75,
              0.05);
}

TEST(Image, ShowsARepeatedPaintThroughAStencil) {
  Pixmap tile({0, 0, 2, 1}, kRed);
  *tile.at(1, 0) = kBlue;
  const ByteVector shape{0b1101'1000};
  Canvas canvas({0, 0, 5, 1});
  // The tile is moved by an odd number of pixels, so blue comes first and alternates with red. The
  // third bit is clear and hides what would be blue.
  draw_stencil(canvas, plane(shape, 5, 1, SampleFormat::Bit1), nullptr,
               sample(tile, Affine::translate(1001, 7), Extend::Repeat), Affine::scale(5, 1),
               Edges::Hard);
  EXPECT_EQ(values(canvas.finish()), (std::vector{kBlue, kRed, kTransparent, kRed, kBlue}));
}

}  // namespace
}  // namespace raster
