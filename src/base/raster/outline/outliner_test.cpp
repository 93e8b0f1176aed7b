/*
 * Checks fills and strokes mostly by drawing black shapes on a small canvas and comparing the
 * painted area with one worked out by geometry. The dash patterns are compared pixel by pixel as
 * text instead, and the last test counts edges without painting. Tolerances leave room for
 * flattened curves and rounded coverage. Where cases come in a table, a failure prints the index
 * of its case.
 */
#include <gtest/gtest.h>

#include <limits>
#include <numbers>

#include "base/raster/canvas.h"
#include "base/raster/testing/pixels.h"

namespace raster {
namespace {

using geometry::Affine;
using geometry::Path;
using geometry::Point;
using std::numbers::pi;

Path polyline(std::initializer_list<Point> points, bool closed = false) {
  Path path;
  for (const Point p : points) path.empty() ? path.move_to(p) : path.line_to(p);
  if (closed) path.close();
  return path;
}

// Builds a unit circle from four cubic quarter turns, each starting where the last one ended, then
// scales and moves it.
Path circle(Point centre, double radius) {
  constexpr double k = 0.5523;
  Path path;
  path.move_to({1, 0});
  for (int i = 0; i < 4; ++i) {
    const Affine turn = Affine::rotate(i * pi / 2);
    path.curve_to(turn * Point{1, k}, turn * Point{k, 1}, turn * Point{0, 1});
  }
  path.close();
  return path.transformed(Affine::translate(centre.x, centre.y) * Affine::scale(radius));
}

double filled(const Path& path, FillRule rule = FillRule::NonZero, Area area = {0, 0, 100, 100}) {
  Canvas canvas(area);
  canvas.fill_path(path, {}, rule, kBlack);
  return painted_area(canvas.finish());
}

Pixmap stroked(const Path& path, const Stroke& style, const Affine& transform = {},
               Area area = {0, 0, 100, 100}) {
  Canvas canvas(area);
  canvas.stroke_path(path, transform, style, kBlack);
  return canvas.finish();
}

TEST(Fill, CoversTheAreaOfTheShape) {
  EXPECT_NEAR(filled(circle({50.3, 49.6}, 40)), pi * 1600, 10);
  // Only a quarter of this circle lies on the canvas: pi * 1600 / 4.
  EXPECT_NEAR(filled(circle({0, 100}, 40)), pi * 400, 3);

  Path nested = Path::from_rect({10, 10, 90, 90});
  nested.add_rect({30, 30, 70, 70});
  // Both rectangles wind the same way, so the non-zero rule fills all 80 * 80. The even-odd rule
  // leaves out the inner 40 * 40.
  EXPECT_NEAR(filled(nested, FillRule::NonZero), 6400, 0.01);
  EXPECT_NEAR(filled(nested, FillRule::EvenOdd), 4800, 0.01);
}

TEST(Fill, SurvivesExtremeGeometry) {
  constexpr double kNan = std::numeric_limits<double>::quiet_NaN();
  // The long side runs along the canvas diagonal, so half of the 100 * 100 pixels are filled.
  EXPECT_NEAR(filled(polyline({{-1e12, -1e12}, {1e12, 1e12}, {-1e12, 1e12}})), 5000, 1);
  // One bad coordinate empties the whole path. Dropping just that corner would leave a triangle of
  // area 1250.
  EXPECT_EQ(filled(polyline({{0, 0}, {kNan, 50}, {50, 50}, {0, 50}})), 0);
  EXPECT_NEAR(filled(polyline({{0, 0}, {65535, 8}, {0, 8}}), FillRule::EvenOdd, {0, 0, 65535, 8}),
              65535 * 4, 300);

  // Many edges within each pixel.
  Path comb;
  // Bars of 1/128 pixel stand 1/64 apart over 62.5 pixels, covering half of them: 31.25 * 1000.
  for (int i = 0; i < 4000; ++i) comb.add_rect({i / 64.0, 0, (i + 0.5) / 64, 1000});
  EXPECT_NEAR(filled(comb, FillRule::NonZero, {0, 0, 64, 1000}), 31250, 150);
}

TEST(Stroke, IsNoThickerWhereItRunsOverItself) {
  Path line;
  line.move_to({10, 50.25});
  for (int i = 1; i <= 800; ++i) {
    // Each round goes 0.4 forward and 0.3 back, so every inner corner is a reversal, which marks
    // the stroke as tangled. The painted line is still just about 80 long and 1 wide.
    line.line_to({10 + 0.1 * i + 0.3, 50.25});
    line.line_to({10 + 0.1 * i, 50.25});
  }
  EXPECT_NEAR(painted_area(stroked(line, {.line_width = 1})), 80, 1);
}

TEST(Stroke, ShapesCapsAndJoins) {
  const Path line = polyline({{20, 50}, {80, 50}});
  const Path corner = polyline({{20, 20}, {80, 20}, {80, 80}});
  const Path there_and_back = polyline({{20, 50}, {80, 50}}, true);
  const Path dot = polyline({{50, 50}, {50, 50}});
  const Path closed_dot = polyline({{50, 50}, {50, 50}}, true);
  // The two arms of the corner cover 600 + 600 - 25 = 1175 without a join. A miter adds the
  // missing 5 * 5 square, a bevel half of it and a round join a quarter disc. A limit of 1.4 is
  // just below the root of 2 that a right angle needs, so that miter turns into a bevel.
  const struct {
    const Path& path;
    Stroke style;
    double area;
  } cases[] = {
      {line, {10, LineCap::Butt}, 600},
      {line, {10, LineCap::Square}, 700},
      {line, {10, LineCap::Round}, 600 + pi * 25},
      {corner, {10, LineCap::Butt, LineJoin::Miter}, 1200},
      {corner, {10, LineCap::Butt, LineJoin::Miter, 1.4f}, 1187.5},
      {corner, {10, LineCap::Butt, LineJoin::Bevel}, 1187.5},
      {corner, {10, LineCap::Butt, LineJoin::Round}, 1175 + pi * 25 / 4},
      {there_and_back, {10, LineCap::Square}, 600},
      {there_and_back, {10, LineCap::Butt, LineJoin::Round}, 600 + pi * 25},
      {dot, {10, LineCap::Butt}, 0},
      {dot, {10, LineCap::Square}, 0},
      {dot, {10, LineCap::Round}, pi * 25},
      {closed_dot, {10, LineCap::Square}, 0},
      {closed_dot, {10, LineCap::Round}, pi * 25},
  };
  for (const auto& c : cases) {
    EXPECT_NEAR(painted_area(stroked(c.path, c.style)), c.area, 1.5) << &c - cases;
  }
  // The outer square of 70 * 70 less the inner one of 50 * 50.
  EXPECT_NEAR(painted_area(stroked(Path::from_rect({20, 20, 80, 80}), {10})), 2400, 0.1);
  // The pen is transformed with the path.
  EXPECT_NEAR(painted_area(stroked(line, {10}, Affine::scale(1, 0.2))), 120, 0.1);
  // A pen wider than the curve leaves no hole.
  EXPECT_NEAR(painted_area(stroked(circle({50, 50}, 5), {40})), pi * 625, 15);
}

TEST(Stroke, WidensAThinLineOnlyAcross) {
  const Path line = polyline({{20, 50}, {80, 50}});
  const Path dot = polyline({{50, 50}, {50, 50}});
  const Path tiny_loop = polyline({{50, 50}, {50.01, 50}}, true);
  const float dots[] = {0, 2.6f};
  // Lines are drawn 1 wide, but square and round caps lengthen them by half of the asked width,
  // 0.25 at each end: 60.5. Dots every 2.6 along 60 make 24 pieces of 0.5 * 1, so 12. The tiny
  // loop has two corners and is treated as an open line, so round joins do not turn it into a
  // disc.
  const struct {
    const Path& path;
    LineCap cap;
    std::span<const float> dashes;
    double area;
  } cases[] = {
      {line, LineCap::Butt, {}, 60},     {line, LineCap::Square, {}, 60.5},
      {line, LineCap::Round, {}, 60.5},  {line, LineCap::Butt, dots, 0},
      {line, LineCap::Square, dots, 12}, {line, LineCap::Round, dots, 12},
      {dot, LineCap::Square, {}, 0},     {dot, LineCap::Round, {}, 0.5},
      {tiny_loop, LineCap::Butt, {}, 0}, {tiny_loop, LineCap::Round, {}, 0.5},
  };
  for (const auto& c : cases) {
    const Stroke style{.line_width = 0.5,
                       .line_cap = c.cap,
                       .line_join = LineJoin::Round,
                       .dash_array = c.dashes,
                       .least_width = 1};
    EXPECT_NEAR(painted_area(stroked(c.path, style)), c.area, 0.25) << &c - cases;
  }
}

TEST(Stroke, EndsACurveSquareToItsTangent) {
  Path arch;
  arch.move_to({40, 50});
  arch.curve_to({40, 35}, {60, 35}, {60, 50});
  // The curve sets out straight up from (40, 50), so its end spans x from 32 to 48. A slanted
  // first segment would tilt that end and could uncover this pixel near its outer corner.
  EXPECT_GE(alpha_of(*stroked(arch, {16}).at(33, 49)), 250);
}

TEST(Stroke, Dashes) {
  // An offset of 2 leaves one pixel of the first dash, and -1 starts in the gap. From -4e9 - 1 the
  // pattern reaches x = 0 one unit into a dash, as 4e9 is a multiple of 4. The last three patterns
  // are refused and give a solid line.
  const struct {
    std::vector<float> dashes;
    float offset;
    double start;
    const char* expected;
  } cases[] = {
      {{3, 1}, 0, 0, "###.###.###."},        {{3, 1}, 2, 0, "#.###.###.##"},
      {{3, 1}, -1, 0, ".###.###.###"},       {{1, 2, 3}, 0, 0, "#..###.##..."},
      {{3, 1}, 0, -4e9 - 1, "##.###.###.#"}, {{0, 0}, 0, 0, "############"},
      {{3, -1}, 0, 0, "############"},       {{1e-9f, 1e-9f}, 0, 0, "############"},
  };
  for (const auto& c : cases) {
    const Stroke style{.dash_array = c.dashes, .dash_offset = c.offset};
    const Path line = polyline({{c.start, 0.5}, {5, 0.5}, {1000, 0.5}});
    EXPECT_EQ(sketch(stroked(line, style, {}, {0, 0, 12, 1}), 0), c.expected) << &c - cases;
  }
  const float dots[] = {0, 20};
  const Stroke dotted{.line_width = 10, .line_cap = LineCap::Round, .dash_array = dots};
  // Dots fall at 10, 30, 50, 70 and 90, each a full disc of radius 5.
  EXPECT_NEAR(painted_area(stroked(polyline({{10, 50}, {95, 50}}), dotted)), 5 * pi * 25, 5);
}

TEST(Stroke, DrawsCountlessWideDashesSolid) {
  const float dashes[] = {0.1f, 0.1f};
  const Path line = polyline({{500, 500}, {20500, 500}});
  const Area window{0, 0, 21000, 1000};
  // A period of 0.2 over 20000 units makes 100,000 dashes, within the budget of the Dasher. At 42
  // edges each they would already pass the edge limit, so the stroke has to start over as a solid
  // line and give the same count.
  const auto edge_count = [&](std::span<const float> dash_array) {
    const Stroke style{.line_width = 400, .line_cap = LineCap::Round, .dash_array = dash_array};
    return Outliner().stroke(line, {}, style, window).edges().size();
  };
  EXPECT_EQ(edge_count(dashes), edge_count({}));
}

}  // namespace
}  // namespace raster
