/*
 * Turns a polygon's edges into spans of coverage, row by row. A scan sizes its buffers, lets each
 * edge add its signed changes of area and mark the blocks it touched, and then sweeps the rows,
 * where add_up sums the changes of the marked blocks. The sweep also zeroes what it reads, so the
 * next scan can start without clearing anything.
 */
#include "base/raster/outline/accumulator.h"

#include <bit>

#include "base/raster/kernels.h"

namespace raster {
namespace {

// Runs of whole blocks give add_up the multiple of kPixelsPerStep that it requires.
constexpr int kBlock = kPixelsPerStep;
constexpr int kMarksPerWord = 64;
// Areas count half subpixels across and whole ones down. They wrap around under deep winding.
constexpr int kFullWidth = 2 * kSubpixels;
static_assert(kFullWidth * kSubpixels == 1 << kFullAreaShift);

constexpr uint64_t kWorkPerEdge = 2;
constexpr uint64_t kWorkPerRow = 5;
// For an edge that reaches into the window.
constexpr uint64_t kWorkToAddEdge = 10;
constexpr uint64_t kWorkPerRowCrossed = 15;
constexpr uint64_t kWorkPerPixelCrossed = 2;

}  // namespace

void Accumulator::scan(const Polygon& polygon, const Area& window, SpanSink sink) {
  prepare(window);
  work_.add(kWorkPerEdge * polygon.outline.size() + window.height() * (kWorkPerRow + row_marks_));
  const int top = window.y0 * kSubpixels;
  const int bottom = window.y1 * kSubpixels;
  const int left = window.x0 * kSubpixels;
  for (const Edge& edge : polygon.outline) {
    // A level edge inside the window passes this test, but its height of 0 changes no area.
    if (std::max(edge.y0, edge.y1) <= top || std::min(edge.y0, edge.y1) >= bottom) continue;
    add_edge({edge.x0 - left, edge.y0 - top, edge.x1 - left, edge.y1 - top});
  }
  for (int row = 0; row < window.height(); ++row) sweep_row(row, polygon, sink);
  is_scanning_ = false;
}

void Accumulator::prepare(const Area& window) {
  if (is_scanning_) {
    // A scan that threw left changes behind. Emptying the vectors makes room_in fill them with
    // zeros again.
    changes_.clear();
    marks_.clear();
  }
  is_scanning_ = true;
  window_ = window;
  // An edge on the right side leaves changes in the two pixels after it.
  const size_t blocks = support::ceil_div(window.width() + 2, kBlock);
  // A window 30 pixels wide needs 32 changes, so 4 blocks and one word of marks. The row length
  // may differ from scan to scan because the buffers hold nothing but zeros in between.
  row_changes_ = blocks * kBlock;
  row_marks_ = support::ceil_div(blocks, kMarksPerWord);
  room_in(changes_, row_changes_ * window.height());
  room_in(marks_, row_marks_ * window.height());
  room_in(covers_, row_changes_);
}

inline void Accumulator::add_in_row(int row, int from_x, int to_x, int height) {
  uint32_t* const changes = &changes_[row * row_changes_];
  uint64_t* const marks = &marks_[row * row_marks_];
  // `middle` is twice the mean position of the edge within the pixel.
  const auto add = [changes](int pixel, int part, int middle) {
    // The two changes add up to the full area for this height. An upright edge a quarter into a
    // pixel, 256 high, has a `middle` of 128: it adds 98304 here and 32768 to the next pixel,
    // 131072 in all.
    changes[pixel] += part * (kFullWidth - middle);
    changes[pixel + 1] += part * middle;
  };
  // The order of the ends does not matter: the direction of the edge lies in the sign of `height`
  // alone.
  const int low = std::min(from_x, to_x);
  const int high = std::max(from_x, to_x);
  const int first = low >> kSubpixelShift;
  const int last = high >> kSubpixelShift;
  int entry = low - first * kSubpixels;
  int done = 0;
  if (first != last) {
    const float rise = static_cast<float>(height) / static_cast<float>(high - low);
    for (int pixel = first; pixel < last; ++pixel) {
      // Takes the height reached at the pixel's right side and subtracts what was given before, so
      // rounding does not build up. From 128 to 640 with a height of 256, the parts are 64, 128
      // and 64.
      const int total = static_cast<int>(static_cast<float>((pixel + 1) * kSubpixels - low) * rise);
      add(pixel, total - done, entry + kSubpixels);
      done = total;
      entry = 0;
    }
  }
  // The last pixel gets whatever height is left, so the parts add up exactly.
  add(last, height - done, entry + high - last * kSubpixels);
  // The pixel after the last one also changed, and it may lie in the next block: an edge in pixel
  // 7 marks blocks 0 and 1.
  for (unsigned block = first / kBlock; block <= (last + 1U) / kBlock; ++block) {
    marks[block / kMarksPerWord] |= uint64_t{1} << (block % kMarksPerWord);
  }
}

// The edge is relative to the window.
void Accumulator::add_edge(Edge edge) {
  const int sign = edge.y0 < edge.y1 ? 1 : -1;
  if (sign < 0) edge = {edge.x1, edge.y1, edge.x0, edge.y0};
  const int right = window_.width() * kSubpixels;
  // Most edges of small shapes stay within one row, which takes no slope.
  const int first_row = edge.y0 >> kSubpixelShift;
  // No check against the bottom is needed, as scan() drops edges that start there or below.
  if (edge.y0 >= 0 && edge.y1 <= (first_row + 1) * kSubpixels) {
    work_.add(kWorkToAddEdge + kWorkPerPixelCrossed * std::abs(edge.x1 - edge.x0) / kSubpixels);
    return add_in_row(first_row, std::clamp(edge.x0, 0, right), std::clamp(edge.x1, 0, right),
                      sign * (edge.y1 - edge.y0));
  }
  // The divisor is above 0, since level edges have been dropped or handled by now.
  const double slope = static_cast<double>(edge.x1 - edge.x0) / (edge.y1 - edge.y0);
  const auto x_at = [&](int y) {
    // Each position is computed from the start of the edge, so errors do not add up, and the clamp
    // keeps it within the row's changes.
    return std::clamp(static_cast<int>(edge.x0 + 0.5 + (y - edge.y0) * slope), 0, right);
  };
  const int end = std::min(edge.y1, window_.height() * kSubpixels);
  int y = std::max(edge.y0, 0);
  int x = x_at(y);
  const uint64_t crossed =
      kWorkPerRowCrossed * (end - y) + kWorkPerPixelCrossed * std::abs(x_at(end) - x);
  work_.add(kWorkToAddEdge + crossed / kSubpixels);
  for (int row = y >> kSubpixelShift; y < end; ++row) {
    // Cuts the edge at row borders: from 100 to 600, the pieces are 156, 256 and 88 high.
    const int next_y = std::min(end, (row + 1) * kSubpixels);
    const int next_x = x_at(next_y);
    add_in_row(row, x, next_x, sign * (next_y - y));
    x = next_x;
    y = next_y;
  }
}

void Accumulator::sweep_row(int row, const Polygon& polygon, SpanSink sink) {
  uint32_t* const changes = &changes_[row * row_changes_];
  uint8_t* const covers = covers_.data();
  const auto emit = [&](int from, int to, const uint8_t* values, uint8_t level) {
    // Blocks may reach past the window, whose width cuts them off here.
    to = std::min(to, window_.width());
    if (from < to) sink({window_.x0 + from, window_.y0 + row, to - from, values, level});
  };
  const auto harden = [](uint8_t cover) -> uint8_t { return cover != 0 ? 255 : 0; };

  uint32_t area = 0;
  uint8_t level = 0;
  int done = 0;
  for (size_t word = 0; word < row_marks_; ++word) {
    uint64_t marks = marks_[row * row_marks_ + word];
    marks_[row * row_marks_ + word] = 0;
    while (marks != 0) {
      // The next run of marked blocks. The level is constant up to it.
      const int skipped = std::countr_zero(marks);
      const int from = static_cast<int>(word * kMarksPerWord + skipped) * kBlock;
      // Marks of 0b1110 give a run from pixel 8 to 32. A run that goes on in the next word is
      // taken as two, with an empty gap between them.
      const int to = from + std::countr_one(marks >> skipped) * kBlock;
      // Adding the lowest mark carries through its run and clears it.
      marks &= marks + (uint64_t{1} << skipped);
      if (level != 0) emit(done, from, nullptr, level);
      area = add_up({changes + from, changes + to}, area, polygon.rule, covers + from);
      if (polygon.edges == Edges::Hard) {
        std::transform(covers + from, covers + to, covers + from, harden);
      }
      emit(from, to, covers + from, 0);
      // With no changes until the next run, the last cover holds for all pixels in between.
      level = covers[to - 1];
      done = to;
    }
  }
}

}  // namespace raster
