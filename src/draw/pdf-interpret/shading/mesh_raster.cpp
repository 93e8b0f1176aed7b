/*
 * Paints a whole mesh into a pixel buffer during construction, so that reading a row is only a
 * copy or a colour conversion. The constructor clips to the visible box, fetches the ramp table,
 * which painting needs, and then paints the elements in order; patches are cut into triangles
 * first. `paint_triangle` finds the span of pixels in each row, and `paint_span` stores four bytes
 * and a coverage mark for each pixel. `read_row` turns the marked runs into colours. One work
 * budget, shared by all elements, ends painting early if there is too much overlap.
 */
#include "draw/pdf-interpret/shading/mesh_raster.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include "base/support/checked.h"
#include "base/support/work.h"

namespace pdf_interpret {
namespace {

using geometry::Point;
using geometry::Rect;

// No canvas reaches further, and sizes within it cannot overflow.
constexpr Rect kDeviceLimits{-65536, -65536, 65536, 65536};
// Keeps a pixel centre on the edge between two triangles from being missed by both.
constexpr double kRoundingMargin = 1e-6;
constexpr size_t kRampSteps = 4096;
constexpr int64_t kMaxOverdraw = 64;
constexpr int64_t kMinWork = int64_t{1} << 26;
constexpr Interval kSampleRange{0, 255};

// Leaves out NaN, as min and max do with their second argument.
class Bounds {
 public:
  void add(Point p) { rect_ = rect_.unite(p); }
  const Rect& rect() const { return rect_; }

 private:
  static constexpr double kFar = std::numeric_limits<double>::infinity();
  Rect rect_{kFar, kFar, -kFar, -kFar};
};

// The control points of a patch are enough, since the surface never leaves their convex hull.
Rect device_bounds(const Mesh& mesh, const geometry::Affine& to_device) {
  Bounds bounds;
  for (const MeshVertex& vertex : mesh.vertices) bounds.add(to_device * vertex.point);
  for (const Patch& patch : mesh.patches) {
    for (const Point point : patch.points) bounds.add(to_device * point);
  }
  return bounds.rect();
}

// The pixels `first` to before `end`.
struct PixelRange {
  int first;
  int end;
};

// Those of `size` pixels whose index, which stands for their centre, lies from `low` to `high`.
PixelRange pixels_between(double low, double high, int size) {
  // From 1.2 to 3.7 gives {2, 4}, which is pixels 2 and 3. Clamping first keeps the casts within
  // the range of int, and the negated test turns NaN into an empty range.
  low = std::max(low, 0.0);
  high = std::min(high, size - 1.0);
  if (!(low <= high)) return {0, 0};
  const int whole = static_cast<int>(low);
  return {whole + (whole < low ? 1 : 0), static_cast<int>(high) + 1};
}

// A side of a triangle, as the bound that it sets to x in each row.
struct Side {
  double x_at_zero = 0;
  double slope = 0;
  bool bounds_left = false;
  bool bounds_right = false;

  // The inside lies where the cross product with the side has the sign of `area`. A level side
  // bounds the rows instead, which the bounding box has done.
  Side(Point from, Point to, double area, double margin) {
    const Point along = to - from;
    if (along.y == 0) return;
    slope = along.x / along.y;
    // Going from (4, 0) to (4, 4) with a positive area, the inside lies at smaller x, so the side
    // bounds the right.
    bounds_right = (along.y > 0) == (area > 0);
    bounds_left = !bounds_right;
    // Moving a side outward by `margin` shifts its x by `margin` times the root of 1 + slope
    // squared, and 1 + |slope| is never less than that root. For a slope of 0.75 it is 1.75
    // against 1.25.
    const double shift = margin * (1 + std::abs(slope));
    x_at_zero = from.x - from.y * slope + (bounds_right ? shift : -shift);
  }

  void narrow(double y, double& left, double& right) const {
    const double x = x_at_zero + slope * y;
    left = bounds_left ? std::max(left, x) : left;
    right = bounds_right ? std::min(right, x) : right;
  }
};

}  // namespace

MeshRaster::MeshRaster(const Mesh& mesh, const geometry::Affine& to_device, const Rect& area)
    : mesh_(mesh) {
  const Rect bounds = device_bounds(mesh, to_device);
  constexpr uint64_t kWorkPerVertex = 5;
  constexpr uint64_t kWorkPerPatch = 150;
  support::spend_work(kWorkPerVertex * mesh.vertices.size() + kWorkPerPatch * mesh.patches.size());
  if (bounds.is_empty() || area.is_empty()) return;
  const Rect visible = kDeviceLimits.intersect(area).intersect(bounds.inflated(1, 1));
  if (visible.is_empty()) return;
  const Rect box = visible.rounded_out();
  left_ = static_cast<int>(box.x0);
  top_ = static_cast<int>(box.y0);
  width_ = static_cast<int>(box.width());
  height_ = static_cast<int>(box.height());
  const int64_t pixels = int64_t{width_} * height_;
  constexpr uint64_t kWorkPerPixel = 4;
  support::spend_work(kWorkPerPixel * pixels);
  values_.resize(pixels);
  covered_.resize(pixels);
  // An area of 1000 by 1000 pixels gets 67,108,864 + 64,000,000. The fixed part lets a small area
  // still take a detailed mesh.
  work_left_ = kMinWork + kMaxOverdraw * pixels;
  if (mesh.ramp) {
    // Four entries for each pixel of width and height, so bounds of 100 by 50 ask for 600. The
    // whole mesh counts here, not just its visible part, because the ramp may stretch across all
    // of it.
    const auto extent = support::saturate_cast<uint32_t>(bounds.width() + bounds.height());
    ramp_ = mesh.ramp->table(std::min<size_t>(4 * size_t{extent}, kRampSteps));
  }

  // From here on the centre of each pixel lies at its own column and row.
  const auto to_pixels = geometry::Affine::translate(-box.x0 - 0.5, -box.y0 - 0.5) * to_device;
  for (const auto& indices : mesh.triangles) {
    // The budget is checked only between elements, so the one that exhausts it is still painted in
    // full: for a patch, up to 722 triangles.
    if (work_left_ < 0) return;
    Triangle triangle;
    for (size_t i = 0; i < 3; ++i) {
      const MeshVertex& vertex = mesh.vertices[indices[i]];
      triangle[i] = {to_pixels * vertex.point, vertex.color};
    }
    paint_triangle(triangle, kRoundingMargin);
  }
  for (const Patch& patch : mesh.patches) {
    if (work_left_ < 0) return;
    paint_patch(patch, to_pixels);
  }
}

void MeshRaster::paint_patch(Patch patch, const geometry::Affine& to_pixels) {
  Bounds bounds;
  for (Point& point : patch.points) {
    point = to_pixels * point;
    bounds.add(point);
  }
  // Pixel centres run from 0 to `width_` - 1, so this leaves a pixel of room on each side for
  // paint beyond the curves.
  if (!bounds.rect().overlaps({-1, -1, width_ + 0.0, height_ + 0.0})) return;
  to_triangles(patch, [this](const Triangle& part) { paint_triangle(part, kPatchTolerance); });
}

void MeshRaster::paint_triangle(const Triangle& triangle, double margin) {
  const auto& [a, b, c] = triangle;
  const Rect box = Rect::spanning(a.point, b.point).unite(c.point).inflated(margin, margin);
  const PixelRange rows = pixels_between(box.y0, box.y1, height_);
  const PixelRange columns = pixels_between(box.x0, box.x1, width_);
  // Charged even if the triangle misses the area, so that a flood of such triangles also comes to
  // an end.
  --work_left_;
  constexpr uint64_t kWorkPerTriangle = 50;
  constexpr uint64_t kWorkPerRow = 10;
  constexpr uint64_t kWorkPerPixel = 5;
  work_.add(kWorkPerTriangle);
  if (rows.first >= rows.end || columns.first >= columns.end) return;
  const Point ab = b.point - a.point;
  const Point ac = c.point - a.point;
  const double area = cross(ab, ac);
  // Turns away zero, subnormal, infinite and NaN areas, so that `per_area` is finite.
  if (!std::isnormal(area)) return;

  // The colour changes evenly with x and with y.
  const double per_area = 1 / area;
  std::array<double, 4> per_x;
  std::array<double, 4> per_y;
  MeshColor step;
  // For corners (0, 0), (10, 0) and (0, 10) with values 0, 100 and 50, the area is 100, `to_b` is
  // 1 and `to_c` is 0.5. That gives 10 per x and 5 per y, so 40 at (2, 4).
  for (size_t i = 0; i < 4; ++i) {
    const double to_b = (b.color[i] - a.color[i]) * per_area;
    const double to_c = (c.color[i] - a.color[i]) * per_area;
    per_x[i] = to_b * ac.y - to_c * ab.y;
    per_y[i] = to_c * ab.x - to_b * ac.x;
    step[i] = static_cast<float>(per_x[i]);
  }

  const Side sides[] = {{a.point, b.point, area, margin},
                        {b.point, c.point, area, margin},
                        {c.point, a.point, area, margin}};
  for (int y = rows.first; y < rows.end; ++y) {
    double left = box.x0;
    double right = box.x1;
    for (const Side& side : sides) side.narrow(y, left, right);
    const auto [first, end] = pixels_between(left, right, width_);
    work_left_ -= 1 + end - first;
    work_.add(kWorkPerRow + kWorkPerPixel * (end - first));
    if (first >= end) continue;
    MeshColor color;
    // Worked out afresh from corner `a` in each row, so rounding errors do not build up down the
    // triangle.
    for (size_t i = 0; i < 4; ++i) {
      color[i] = static_cast<float>(a.color[i] + per_x[i] * (first - a.point.x) +
                                    per_y[i] * (y - a.point.y));
    }
    paint_span(static_cast<size_t>(y) * width_ + first, end - first, color, step);
  }
}

void MeshRaster::paint_span(size_t pixel, int count, MeshColor color, const MeshColor& step) {
  // Maps 0 to 255 onto the first to the last entry. For an empty ramp the subtraction wraps, but
  // the scale then goes unused.
  const float ramp_scale = static_cast<float>(ramp_.size() - 1) / 255;
  for (int x = 0; x < count; ++x, ++pixel) {
    MeshColor value;
    for (size_t i = 0; i < 4; ++i) {
      // The margin lets pixels just outside the triangle be painted, where the colour can run past
      // its range. A cast to a byte from there would be undefined.
      value[i] = kSampleRange.clamp(color[i] + step[i] * static_cast<float>(x));
    }
    std::array<uint8_t, 4> bytes;
    if (ramp_.empty()) {
      for (size_t i = 0; i < 4; ++i) bytes[i] = static_cast<uint8_t>(value[i] + 0.5f);
    } else {
      bytes = std::bit_cast<decltype(bytes)>(ramp_[static_cast<int>(value[0] * ramp_scale + 0.5f)]);
    }
    values_[pixel] = bytes;
    covered_[pixel] = 1;
  }
}

void MeshRaster::read_row(int x, int y, std::span<Rgba8> out) const {
  const int64_t row = int64_t{y} - top_;
  // Negative if the row starts left of the raster. With `x` at 8, `left_` at 10 and five pixels
  // asked for, it is -2: columns 0 to 2 are searched, and column 0 lands in out[2]. Uncovered
  // pixels keep what the caller had in them.
  const int64_t offset = int64_t{x} - left_;
  if (row < 0 || row >= height_) return;
  const uint8_t* const start = covered_.data() + row * width_;
  const uint8_t* next = start + std::clamp<int64_t>(offset, 0, width_);
  const uint8_t* const end = start + std::clamp<int64_t>(offset + std::ssize(out), 0, width_);
  while ((next = std::find(next, end, 1)) != end) {
    const uint8_t* const run_end = std::find(next, end, 0);
    const size_t pixel = next - covered_.data();
    const auto run = out.subspan(next - start - offset, run_end - next);
    if (ramp_.empty()) {
      convert_samples(pixel, run);
    } else {
      for (size_t i = 0; i < run.size(); ++i) run[i] = std::bit_cast<Rgba8>(values_[pixel + i]);
    }
    next = run_end;
  }
}

void MeshRaster::convert_samples(size_t pixel, std::span<Rgba8> out) const {
  constexpr size_t kBatch = 256;
  std::array<uint8_t, 4 * kBatch> samples;
  std::array<uint8_t, 3 * kBatch> rgb;
  // At most 4, which `read_mesh` sees to, so a batch fits in `samples`. With three components,
  // pixel 1 starts at byte 3, over the spare byte of pixel 0.
  const size_t n = mesh_.sample_space.num_components();
  for (size_t first = 0; first < out.size(); first += kBatch) {
    const size_t count = std::min(kBatch, out.size() - first);
    // Each copy's surplus bytes are overwritten by the next.
    for (size_t i = 0; i < count; ++i) std::memcpy(&samples[i * n], &values_[pixel + first + i], 4);
    mesh_.sample_space.convert_u8({samples.data(), count * n}, rgb);
    for (size_t i = 0; i < count; ++i) {
      out[first + i] = {rgb[3 * i], rgb[3 * i + 1], rgb[3 * i + 2], 255};
    }
  }
}

}  // namespace pdf_interpret
