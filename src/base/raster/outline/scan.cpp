#include "base/raster/outline/scan.h"

#include <agg_rasterizer_scanline_aa_nogamma.h>

#include <cstdlib>
#include <vector>

namespace raster {
namespace {

using Sink = support::FunctionRef<void(const Span&)>;

// The library drops cells without a word once it holds four times as many.
constexpr size_t kMostCells = size_t{1} << 20;

// How far the interval from `low` to `high` covers a pixel that it reaches into.
int overlap(int low, int high, int pixel) {
  return std::min(high, (pixel + 1) * kSubpixels) - std::max(low, pixel * kSubpixels);
}

void scan_shape(const Box& box, const Area& window, Sink sink) {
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

void scan_shape(const Coverage& coverage, const Area& window, Sink sink) {
  const Area area = coverage.area().intersect(window);
  for (int y = area.y0; y < area.y1; ++y) {
    sink({area.x0, y, area.width(), coverage.at(area.x0, y), 0});
  }
}

// Stands in for the library's scanline. It joins cells and short runs into one span, since the
// cost of a span lies mostly in starting it.
class SpanJoiner {
 public:
  SpanJoiner(const Area& window, Edges edges, Sink sink, std::vector<Span>& spans, uint8_t* covers)
      : window_(window), edges_(edges), sink_(sink), spans_(spans), covers_(covers) {}

  void reset_spans() {
    spans_.clear();
    next_cover_ = covers_;
  }
  void add_cell(int x, unsigned cover) { add_span(x, 1, cover); }
  void add_span(int x, int size, unsigned cover) {
    constexpr int kLongRun = 16;
    const uint8_t level = edges_ == Edges::Hard ? 255 : cover;
    if (size >= kLongRun) return spans_.push_back({x, 0, size, nullptr, level});
    if (spans_.empty() || !spans_.back().covers || spans_.back().x + spans_.back().size != x) {
      spans_.push_back({x, 0, 0, next_cover_, 0});
    }
    spans_.back().size += size;
    next_cover_ = std::fill_n(next_cover_, size, level);
  }
  size_t num_spans() const { return spans_.size(); }
  void finalize(int y) {
    for (Span& span : spans_) {
      span.y = y;
      if (const Span part = span.between(window_.x0, window_.x1); part.size > 0) sink_(part);
    }
  }

 private:
  const Area window_;
  const Edges edges_;
  const Sink sink_;
  std::vector<Span>& spans_;
  uint8_t* const covers_;
  uint8_t* next_cover_ = nullptr;
};

// One per thread, so that its memory serves every polygon.
class PolygonScanner {
 public:
  void scan(const Polygon& polygon, const Area& window, Sink sink) {
    if (add_edges(polygon, window)) return sweep(polygon, window, sink);
    const int middle = window.y0 + window.height() / 2;
    scan(polygon, {window.x0, window.y0, window.x1, middle}, sink);
    scan(polygon, {window.x0, middle, window.x1, window.y1}, sink);
  }

 private:
  // False if the rows have to be scanned in smaller portions.
  bool add_edges(const Polygon& polygon, const Area& window) {
    cells_.reset();
    const int top = window.y0 * kSubpixels;
    const int bottom = window.y1 * kSubpixels;
    size_t cell_count = 0;
    for (const Edge& edge : polygon.outline) {
      const int y0 = std::clamp(edge.y0, top, bottom);
      const int y1 = std::clamp(edge.y1, top, bottom);
      if (y0 == y1) continue;
      const int x0 = y0 == edge.y0 ? edge.x0 : crossing(edge, y0);
      const int x1 = y1 == edge.y1 ? edge.x1 : crossing(edge, y1);
      cell_count += 2 + ((std::abs(x1 - x0) + std::abs(y1 - y0)) >> kSubpixelShift);
      if (cell_count > kMostCells && window.height() > 1) return false;
      cells_.edge(x0, y0, x1, y1);
    }
    return true;
  }

  static int crossing(const Edge& edge, int y) {
    return edge.x0 +
           static_cast<int>(int64_t{edge.x1 - edge.x0} * (y - edge.y0) / (edge.y1 - edge.y0));
  }

  void sweep(const Polygon& polygon, const Area& window, Sink sink) {
    cells_.filling_rule(polygon.rule == FillRule::EvenOdd ? agg::fill_even_odd
                                                          : agg::fill_non_zero);
    if (!cells_.rewind_scanlines()) return;
    covers_.resize(std::max<size_t>(covers_.size(), cells_.max_x() - cells_.min_x() + 1));
    SpanJoiner joiner(window, polygon.edges, sink, spans_, covers_.data());
    while (cells_.sweep_scanline(joiner)) {
    }
  }

  agg::rasterizer_scanline_aa_nogamma<agg::rasterizer_sl_no_clip> cells_;
  std::vector<Span> spans_;
  std::vector<uint8_t> covers_;
};

void scan_shape(const Polygon& polygon, const Area& window, Sink sink) {
  thread_local PolygonScanner scanner;
  scanner.scan(polygon, window, sink);
}

}  // namespace

void scan(const Shape& shape, const Area& window, Sink sink) {
  std::visit([&](const auto& kind) { scan_shape(kind, window, sink); }, shape);
}

Coverage coverage_of(const Shape& shape, const Area& window) {
  Coverage coverage(window, 0);
  scan(shape, window, [&](const Span& span) { span.copy_to(coverage.at(span.x, span.y)); });
  return coverage;
}

}  // namespace raster
