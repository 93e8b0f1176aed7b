/*
 * Checks matrix order, inverses and bounding boxes against values worked out by hand.
 */
#include <gtest/gtest.h>

#include "base/geometry/affine.h"
#include "base/geometry/path.h"

namespace geometry {
namespace {

TEST(Affine, AppliesTheRightFactorFirst) {
  // The right factor takes (1, 3) to (-6, 2), then the move adds 10 to x.
  const Affine m = Affine::translate(10, 0) * Affine{0, 2, -2, 0, 0, 0};
  EXPECT_EQ((m * Point{1, 3}), (Point{4, 2}));
  EXPECT_EQ((m.inverse().value() * Point{4, 2}), (Point{1, 3}));
  EXPECT_EQ(m.map_bounds({0, 0, 1, 3}), (Rect{4, 0, 10, 2}));
  EXPECT_FALSE((Affine{1, 2, 2, 4, 0, 0}.inverse()));
}

TEST(Path, BoundsFollowCurvesRatherThanControls) {
  Path path;
  path.move_to({0, 0});
  path.curve_to({0, 4}, {4, 4}, {4, 0});
  path.quad_to({2, -6}, {0, 0});
  // Both curves turn at t = 1/2, at 3/4 of 4 and 1/2 of -6.
  EXPECT_EQ(path.bounds(), (Rect{0, -3, 4, 3}));
  EXPECT_EQ(path.control_bounds(), (Rect{0, -6, 4, 4}));
}

}  // namespace
}  // namespace geometry
