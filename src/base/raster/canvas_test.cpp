/*
 * Draws small scenes on a canvas and compares the finished pixels with values worked out by hand,
 * covering edges, clips, masks, blending and layers. A larger random scene is drawn several times
 * with different workers and forced early replays, and must come out the same. The last tests
 * check the cropping to the drawn area and the claims on memory.
 */
#include "base/raster/canvas.h"

#include <gtest/gtest.h>

#include <random>

#include "base/raster/testing/pixels.h"
#include "base/support/memory_share.h"

namespace raster {
namespace {

using geometry::Path;

// One colour, with a claim on memory that can force an early replay.
struct FlatShader final : Shader {
  FlatShader(Pixel color, size_t bytes) : color(color), bytes(bytes) {}
  void shade(int, int, std::span<Pixel> out) const override { std::ranges::fill(out, color); }
  // Only a claim: nothing of this size is allocated. At 1 << 30 it exceeds the 64 MiB a record may
  // hold, so the canvas replays right after the draw.
  size_t held_bytes() const override { return bytes; }

  Pixel color;
  size_t bytes;
};

TEST(Canvas, CoversEdgePixelsOfRectanglesInPart) {
  Canvas canvas({0, 0, 8, 3});
  canvas.fill_rect({1.5, 0, 4.25, 1}, {}, kBlack);
  canvas.fill_rect({1.5, 1.25, 4.25, 1.75}, {}, kBlack, Edges::Hard);
  canvas.fill_rect({6.25, 2, 6.75, 2.5}, {}, kBlack);
  const Pixmap pixels = canvas.finish();
  EXPECT_EQ(sketch(pixels, 0), ".+##+...");
  // The rectangle covers half of pixel 1, hence 128, and a quarter of pixel 4, hence 64.
  EXPECT_EQ(alpha_of(*pixels.at(1, 0)), 128);
  EXPECT_EQ(alpha_of(*pixels.at(4, 0)), 64);
  // The hard rectangle is only half a pixel high, yet it fills its row and columns 1 to 4
  // entirely.
  EXPECT_EQ(sketch(pixels, 1), ".####...");
  // Half the width times half the height is a quarter of the pixel.
  EXPECT_EQ(alpha_of(*pixels.at(6, 2)), 64);
}

TEST(Canvas, IntersectsClips) {
  Path ring = Path::from_rect({0, 0, 12, 3});
  ring.add_rect({4, 0, 6, 3});
  Canvas canvas({0, 0, 12, 3});
  // A pop with no clip in force must do nothing.
  canvas.pop_clip();
  canvas.push_clip(ring, FillRule::EvenOdd);
  canvas.push_clip(Path::from_rect({1.5, 0, 20, 3}), FillRule::NonZero);
  // Shares its left edge at 1.5 with the clip before. Pixel 1 must stay at 128; multiplying the
  // two coverages would give 64.
  canvas.push_clip(Path::from_rect({1.5, 0, 10, 3}), FillRule::NonZero);
  canvas.fill_area({0, 0, 12, 1}, kBlack);
  canvas.pop_clip();
  canvas.pop_clip();
  // Two pops leave the ring alone in force, with its hole in columns 4 and 5.
  canvas.fill_area({0, 1, 12, 2}, kBlack);
  // An empty path hides everything.
  canvas.push_clip({}, FillRule::NonZero);
  canvas.fill_area({0, 2, 12, 3}, kBlack);
  const Pixmap pixels = canvas.finish();
  EXPECT_EQ(sketch(pixels, 0), ".+##..####..");
  EXPECT_EQ(alpha_of(*pixels.at(1, 0)), 128);
  EXPECT_EQ(sketch(pixels, 1), "####..######");
  EXPECT_EQ(sketch(pixels, 2), "............");
}

TEST(Canvas, MasksDrawsOneByOneAndLayersAsAWhole) {
  // Covers column 1 by half and is zero elsewhere.
  const auto half = std::make_shared<Mask>(Mask{Coverage({1, 0, 2, 3}, 128), 0});
  Canvas canvas({0, 0, 3, 3});
  const auto paint_twice = [&](int y) {
    canvas.fill_area({0, y, 3, y + 1}, kRed);
    canvas.fill_area({0, y, 3, y + 1}, kBlue);
  };
  canvas.set_mask(half);
  paint_twice(0);
  canvas.set_mask(nullptr);
  canvas.push_layer({.mask = half});
  paint_twice(1);
  canvas.pop_layer();
  // One pop too many, which must leave the canvas itself in place.
  canvas.pop_layer();
  // The same half cover, but full outside it. This layer is left open for `finish` to close.
  canvas.push_layer({.opacity = 51, .mask = std::make_shared<Mask>(Mask{half->inside, 255})});
  paint_twice(2);
  const Pixmap pixels = canvas.finish();
  EXPECT_EQ(sketch(pixels, 0) + sketch(pixels, 1), ".+..+.");
  // Blue at 128 over red at 128 leaves 128 * 127 / 255 = 64 of the red, and alpha is 128 + 64 =
  // 192, or 0xC0.
  EXPECT_EQ(*pixels.at(1, 0), 0xC0800040);
  // In the layer the blue hides the red before the mask applies, so no red is left.
  EXPECT_EQ(*pixels.at(1, 1), 0x80800000);
  EXPECT_EQ(*pixels.at(0, 2), 0x33330000U);
  // Opacity 51 halved by the mask is 26, or 0x1A; in column 0 it stays 51, or 0x33.
  EXPECT_EQ(*pixels.at(1, 2), 0x1A1A0000U);
}

TEST(Canvas, BlendsAsTheStandardSays) {
  // By hand from ISO 32000-2, 11.3.5, for (0.8, 0.4, 0.2) on (0.2, 0.6, 0.4).
  const Pixel expected[] = {
      premultiply(204, 102, 51),  premultiply(41, 61, 20),  premultiply(214, 194, 133),
      premultiply(82, 133, 41),   premultiply(51, 102, 51), premultiply(204, 153, 102),
      premultiply(255, 255, 128), premultiply(0, 0, 0),     premultiply(173, 122, 41),
      premultiply(89, 141, 65),   premultiply(153, 51, 51), premultiply(173, 133, 112),
      premultiply(168, 100, 66),  premultiply(18, 171, 95), premultiply(194, 92, 41),
      premultiply(61, 163, 112),
  };
  // The table follows the order of the enumeration, and its first entry doubles as the source
  // colour. For mode 1, Multiply, red is 0.8 * 0.2 = 0.16, or 41.
  for (size_t mode = 0; mode < std::size(expected); ++mode) {
    Canvas canvas({0, 0, 2, 1}, {.background = kWhite});
    canvas.fill_area({0, 0, 1, 1}, premultiply(51, 153, 102));
    canvas.push_layer({.blend_mode = static_cast<BlendMode>(mode)});
    canvas.fill_area(canvas.area(), expected[0]);
    const Pixmap pixels = canvas.finish();
    EXPECT_LE(distance(*pixels.at(0, 0), expected[mode]), 1) << mode;
    // The background is no backdrop.
    EXPECT_LE(distance(*pixels.at(1, 0), expected[0]), 1) << mode;
  }
}

TEST(Canvas, IsolatesAPlainLayerInWhichSomethingBlends) {
  Canvas canvas({0, 0, 1, 1});
  canvas.fill_area(canvas.area(), kRed);
  canvas.push_layer({});
  canvas.push_layer({.blend_mode = BlendMode::Multiply});
  canvas.fill_area(canvas.area(), kBlue);
  // Multiplied with the red, the blue would turn black. The plain layer is isolated, so the blue
  // finds nothing behind it and then covers the red.
  EXPECT_EQ(*canvas.finish().at(0, 0), kBlue);
}

TEST(Canvas, BlendsWithWhatLiesBehindLayersThatAreNotIsolated) {
  const Layer open{.is_isolated = false};
  const Layer weak{.opacity = 102, .is_isolated = false};
  const Layer masked{.mask = std::make_shared<Mask>(Mask{Coverage({0, 0, 2, 1}, 51), 0}),
                     .is_isolated = false};
  // By hand from ISO 32000-2, 11.3.6 and 11.4.8: cyan multiplied with yellow, opaque and at 0.4.
  const struct {
    std::vector<Layer> layers;
    Pixel on_opaque, on_faint;
  } cases[] = {
      {{open, open}, 0xFF00FF00, 0xFF99FF00}, {{weak}, 0xFF00FF99, 0xA33DA33D},
      {{masked}, 0xFF00FFCC, 0x851F8552},     {{open, masked, open, weak}, 0xFF00FFEB, 0x720C725E},
      {{weak, {}}, 0xFF66FF99, 0xA366A33D},
  };
  for (const auto& c : cases) {
    // The large claim forces a replay while the layers are still open, which must not change the
    // result.
    for (const size_t early_replay : {0, 1 << 30}) {
      Canvas canvas({0, 0, 2, 1});
      canvas.fill_area({0, 0, 1, 1}, premultiply(255, 255, 0));
      canvas.fill_area({1, 0, 2, 1}, premultiply(255, 255, 0, 102));
      for (const Layer& layer : c.layers) canvas.push_layer(layer);
      canvas.push_layer({.blend_mode = BlendMode::Multiply});
      canvas.fill_area(canvas.area(),
                       std::make_shared<FlatShader>(premultiply(0, 255, 255), early_replay));
      const Pixmap pixels = canvas.finish();
      // For `weak`, green at 0.4 over yellow keeps 0.6 of the red, which is 153, or 0x99.
      EXPECT_LE(distance(*pixels.at(0, 0), c.on_opaque), 1) << &c - cases << early_replay;
      EXPECT_LE(distance(*pixels.at(1, 0), c.on_faint), 1) << &c - cases << early_replay;
    }
  }
}

Pixmap random_scene(size_t workers, size_t shader_bytes) {
  // A fixed seed makes each call draw the same scene.
  std::mt19937 random(7);
  const auto point = [&] {
    // Points run from -50 to about 850 and 650, so some shapes cross the edges of the canvas.
    return geometry::Point{random() % 9000 / 10.0 - 50, random() % 7000 / 10.0 - 50};
  };
  Canvas canvas({0, 0, 800, 600}, {.workers = workers});
  for (int i = 0; i < 60; ++i) {
    Path path;
    path.move_to(point());
    for (int k = 0; k < 3; ++k) path.curve_to(point(), point(), point());
    const Pixel color = premultiply(random(), random(), random(), random());
    switch (i % 12) {
      case 1: canvas.push_clip(path, FillRule::EvenOdd); break;
      // Two layers are pushed in twelve steps and one is popped, so `finish` has several left to
      // close.
      case 2: canvas.push_layer({.opacity = 220, .is_isolated = false}); break;
      case 3: canvas.push_layer({200, static_cast<BlendMode>(random() % 16)}); break;
      case 4:
        canvas.fill_area({5, 5, 700, 300}, std::make_shared<FlatShader>(color, shader_bytes));
        break;
      case 7: canvas.pop_clip(); break;
      case 9: canvas.pop_layer(); break;
      case 10: canvas.stroke_path(path, {}, {7}, color); break;
      default: canvas.fill_path(path, {}, FillRule::NonZero, color);
    }
  }
  return canvas.finish();
}

TEST(Canvas, GivesTheSamePixelsHoweverTheWorkIsDivided) {
  const Pixmap alone = random_scene(0, 0);
  // Guards against comparing pictures that are nearly blank.
  EXPECT_GT(painted_area(alone), 100'000);
  // At 800 pixels wide a band has 81 rows, so the 600 rows make 8 bands for the five workers.
  EXPECT_TRUE(std::ranges::equal(alone.values(), random_scene(5, 0).values()));
  EXPECT_TRUE(std::ranges::equal(alone.values(), random_scene(1, size_t{1} << 30).values()));
}

TEST(Canvas, CanFinishOnlyWhatWasDrawnOn) {
  Canvas canvas({-2000, -2000, 2000, 2000}, {.background = kWhite});
  canvas.fill_rect({-3, -1.5, 2, 1}, {}, kGreen);
  const Mask mask = Mask::from_luminance(canvas.finish_drawn_area(), kWhite);
  // The edge at -1.5 reaches into row -2, so the area grows to whole pixels. Negative coordinates
  // are kept.
  EXPECT_EQ(mask.inside.area(), (Area{-3, -2, 2, 1}));
  // Green weighs 0.7152 in luminance, and 0.7152 * 255 is 182.
  EXPECT_EQ(*mask.inside.at(0, 0), 182);
  EXPECT_EQ(mask.outside, 255);
}

TEST(Canvas, ClaimsOnlyTheMemoryThatItTakes) {
  // Room for exactly the 10 by 10 pixels that the sparse canvas draws on.
  const support::MemoryShare share(100 * sizeof(Pixel));
  constexpr Area kLarge{0, 0, 4096, 4096};
  Canvas sparse(kLarge);
  sparse.fill_area({7, 7, 17, 17}, kBlack);
  EXPECT_EQ(sparse.finish_drawn_area().width(), 10);
  const auto supply = [](size_t bytes) { return std::make_shared<std::byte[]>(bytes); };
  // Passes although the canvas is far larger than the share, because memory from a given allocator
  // is not claimed.
  EXPECT_NO_THROW(Canvas(kLarge, {.allocate = supply}).finish());
  EXPECT_THROW(Canvas(kLarge).finish(), std::bad_alloc);
}

}  // namespace
}  // namespace raster
