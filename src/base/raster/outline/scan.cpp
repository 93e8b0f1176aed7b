#include "base/raster/outline/scan.h"

#include "base/raster/outline/accumulator.h"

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
  const int inner_x0 = area.x0 + (left < kSubpixels);
  const int inner_x1 = std::max(inner_x0, area.x1 - (right < kSubpixels));
  for (int y = area.y0; y < area.y1; ++y) {
    const int height = overlap(box.extent.y0, box.extent.y1, y);
    const auto emit = [&](int from, int to, int width) {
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

void scan_shape(const Polygon& polygon, const Area& window, SpanSink sink) {
  thread_local Accumulator accumulator;
  accumulator.scan(polygon, window, sink);
}

}  // namespace

void scan(const Shape& shape, const Area& window, SpanSink sink) {
  std::visit([&](const auto& kind) { scan_shape(kind, window, sink); }, shape);
}

Coverage coverage_of(const Shape& shape, const Area& window) {
  Coverage coverage(window, 0);
  scan(shape, window, [&](const Span& span) { span.copy_to(coverage.at(span.x, span.y)); });
  return coverage;
}

}  // namespace raster
