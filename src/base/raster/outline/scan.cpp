/*
 * Turns a shape into horizontal spans of coverage inside a window and passes them to a sink. The
 * kind of shape picks the overload: boxes are computed directly, masks are passed on row by row,
 * and polygons go through an accumulator. A tangled polygon takes a slower way, scanned strip by
 * strip at four times the resolution and averaged down. A span carries either an array of covers
 * or one level for all its pixels, and consumers have to handle both.
 */
#include "base/raster/outline/scan.h"

#include <vector>

#include "base/raster/outline/accumulator.h"
#include "base/support/thread_data.h"
#include "base/support/work.h"

namespace raster {
namespace {

// How far the interval from `low` to `high` covers a pixel that it reaches into.
int overlap(int low, int high, int pixel) {
  return std::min(high, (pixel + 1) * kSubpixels) - std::max(low, pixel * kSubpixels);
}

void scan_shape(const Box& box, const Area& window, SpanSink sink) {
  const Area area = box.touched_pixels().intersect(window);
  const int left = overlap(box.extent.x0, box.extent.x1, area.x0);
  const int right = overlap(box.extent.x0, box.extent.x1, area.x1 - 1);
  // A partly covered first column gets a span of its own; a fully covered one joins the inner
  // span.
  const int inner_x0 = area.x0 + (left < kSubpixels);
  // In a box one pixel wide, the first and last column are the same. The max then leaves the last
  // span empty, so the pixel is not reported twice.
  const int inner_x1 = std::max(inner_x0, area.x1 - (right < kSubpixels));
  for (int y = area.y0; y < area.y1; ++y) {
    const int height = overlap(box.extent.y0, box.extent.y1, y);
    const auto emit = [&](int from, int to, int width) {
      // Without the limit, a value above 255 would wrap around in the byte.
      const auto level = static_cast<uint8_t>(std::min(255, (width * height) >> kSubpixelShift));
      if (from < to) sink({from, y, to - from, nullptr, level});
    };
    emit(area.x0, inner_x0, left);
    emit(inner_x0, inner_x1, kSubpixels);
    emit(inner_x1, area.x1, right);
  }
}

void scan_shape(const Coverage& coverage, const Area& window, SpanSink sink) {
  const Area area = coverage.area().intersect(window);
  for (int y = area.y0; y < area.y1; ++y) {
    sink({area.x0, y, area.width(), coverage.at(area.x0, y), 0});
  }
}

struct FineScan {
  std::vector<Edge> edges;
  std::vector<uint16_t> sums;
  std::vector<uint8_t> covers;
};

// Where parts of a polygon overlap, each adds its coverage of a pixel. What that gives too much is
// small if they are scanned at a finer resolution, and the mean is taken.
void scan_tangled(Accumulator& accumulator, const Polygon& polygon, const Area& window,
                  SpanSink sink) {
  constexpr int kFineness = 4;
  constexpr int kPixelsAtOnce = 1 << 15;
  constexpr uint64_t kWorkPerEdge = 2;
  constexpr uint64_t kWorkPerPixel = 10;
  static const support::PerThread<FineScan> scans;
  FineScan& scan = scans.get();
  std::vector<Edge>& edges = scan.edges;
  std::vector<uint16_t>& sums = scan.sums;
  std::vector<uint8_t>& covers = scan.covers;
  const int width = window.width();
  // A window 1000 wide is done 32 rows at a time, which bounds the buffers. One wider than 32768
  // still gets a row per strip, so the loop moves on.
  const int rows = std::max(1, kPixelsAtOnce / std::max(1, width));
  for (int top = window.y0; top < window.y1; top += rows) {
    const Area strip{window.x0, top, window.x1, std::min(top + rows, window.y1)};
    support::spend_work(kWorkPerEdge * polygon.outline.size() + kWorkPerPixel * strip.size());
    edges.clear();
    for (const Edge& edge : polygon.outline) {
      // An edge that merely touches the strip's border from outside crosses none of its rows.
      if (std::max(edge.y0, edge.y1) <= strip.y0 * kSubpixels) continue;
      if (std::min(edge.y0, edge.y1) >= strip.y1 * kSubpixels) continue;
      edges.push_back(
          {edge.x0 * kFineness, edge.y0 * kFineness, edge.x1 * kFineness, edge.y1 * kFineness});
    }
    if (edges.empty()) continue;

    const Area fine{strip.x0 * kFineness, strip.y0 * kFineness, strip.x1 * kFineness,
                    strip.y1 * kFineness};
    sums.assign(strip.size(), 0);
    accumulator.scan({edges, polygon.rule}, fine, [&](const Span& span) {
      // Four fine rows share one row of sums, and four fine columns one entry: fine column 5 adds
      // to pixel 1.
      uint16_t* const row = &sums[static_cast<size_t>(span.y - fine.y0) / kFineness * width];
      for (int i = 0; i < span.size; ++i) {
        // Sixteen covers of at most 255 add up to no more than 4080, which fits 16 bits if each
        // fine pixel is reported once.
        row[(span.x - fine.x0 + i) / kFineness] += span.covers ? span.covers[i] : span.level;
      }
    });
    covers.resize(sums.size());
    std::ranges::transform(sums, covers.begin(), [](uint16_t sum) {
      return static_cast<uint8_t>(sum / (kFineness * kFineness));
    });
    for (int y = strip.y0; y < strip.y1; ++y) {
      // The covers are overwritten by the next strip, so the sink has to use them during the call.
      sink({strip.x0, y, width, &covers[static_cast<size_t>(y - strip.y0) * width], 0});
    }
  }
}

void scan_shape(const Polygon& polygon, const Area& window, SpanSink sink) {
  static const support::PerThread<Accumulator> accumulators;
  Accumulator& accumulator = accumulators.get();
  if (polygon.is_tangled) return scan_tangled(accumulator, polygon, window, sink);
  accumulator.scan(polygon, window, sink);
}

}  // namespace

void scan(const Shape& shape, const Area& window, SpanSink sink) {
  std::visit([&](const auto& kind) { scan_shape(kind, window, sink); }, shape);
}

Coverage coverage_of(const Shape& shape, const Area& window) {
  // Starts at zero because pixels without coverage may get no span at all, as those outside a box
  // do.
  Coverage coverage(window, 0);
  scan(shape, window, [&](const Span& span) { span.copy_to(coverage.at(span.x, span.y)); });
  return coverage;
}

}  // namespace raster
