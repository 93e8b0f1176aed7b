/*
 * Checks that a scan cut short by an exception from its sink leaves nothing behind that shows in
 * the next scan.
 */
#include "base/raster/outline/scan.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace raster {
namespace {

// Scans reuse the memory of their thread.
TEST(Scan, RecoversFromOneThatWasInterrupted) {
  constexpr Area kWindow{0, 0, 8, 8};
  constexpr int kEnd = 8 * kSubpixels;
  const Edge everything[] = {{kEnd, 0, kEnd, kEnd}, {0, kEnd, 0, 0}};
  // The left edge at kEnd / 2 = 1024 subpixels is x = 4, so columns 0 to 3 stay at 0.
  const Edge right_half[] = {{kEnd, 0, kEnd, kEnd}, {kEnd / 2, kEnd, kEnd / 2, 0}};
  const auto interrupt = [](const Span&) { throw std::runtime_error("enough"); };
  EXPECT_THROW(scan(Polygon{everything}, kWindow, interrupt), std::runtime_error);

  const Coverage coverage = coverage_of(Polygon{right_half}, kWindow);
  for (int y = 0; y < 8; ++y) {
    for (int x = 0; x < 8; ++x) EXPECT_EQ(*coverage.at(x, y), x < 4 ? 0 : 255) << x << ", " << y;
  }
}

}  // namespace
}  // namespace raster
