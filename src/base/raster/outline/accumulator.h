#pragma once

#include <cstdint>
#include <vector>

#include "base/raster/outline/scan.h"
#include "base/support/work.h"

namespace raster {

// Finds how far a polygon covers each pixel. Every edge leaves in each pixel that it crosses the
// change of covered area from the pixel before, so a running sum along a row gives the coverage.
// A window is as small as a band or a glyph, so keeping every pixel beats sorting those crossed.
//
// Its memory serves one polygon after another.
class Accumulator {
 public:
  // The polygon may reach above and below the window, but not past its sides.
  void scan(const Polygon& polygon, const Area& window, SpanSink sink);

 private:
  void prepare(const Area& window);
  void add_edge(Edge edge);
  void add_in_row(int row, int from_x, int to_x, int height);
  void sweep_row(int row, const Polygon& polygon, SpanSink sink);

  Area window_;
  size_t row_changes_ = 0;
  size_t row_marks_ = 0;
  // Both are all zero between scans. A mark is one bit, for a block of pixels with a change in it.
  std::vector<uint32_t> changes_;
  std::vector<uint64_t> marks_;
  bool is_scanning_ = false;  // still true if the last scan threw
  std::vector<uint8_t> covers_;
  support::WorkTally work_;
};

}  // namespace raster
