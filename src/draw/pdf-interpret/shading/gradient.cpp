#include "draw/pdf-interpret/shading/gradient.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace pdf_interpret {
namespace {

using geometry::Affine;
using geometry::Point;

constexpr double kInfinity = std::numeric_limits<double>::infinity();
// Below this the circles touch from within, and the equation for t is linear.
constexpr double kLinearLimit = 1e-6;

}  // namespace

Gradient::Gradient(const RadialAxial& shading, const Affine& to_device, const Affine& from_device)
    : shading_(shading),
      lowest_(shading.extend_start ? -kInfinity : 0),
      highest_(shading.extend_end ? kInfinity : 1) {
  const Point axis = shading.end - shading.start;
  const double radius_change = shading.end_radius - shading.start_radius;
  const double length = axis.length() + std::abs(radius_change);
  from_device_ = Affine::scale(1 / length) * Affine::translate(-shading.start.x, -shading.start.y) *
                 from_device;
  end_ = axis * (1 / length);
  start_radius_ = shading.start_radius / length;
  radius_change_ = radius_change / length;

  // An entry for each pixel keeps a hard stop within half a pixel of its place.
  const double pixels =
      to_device.map_vector(axis).length() +
      std::abs(radius_change) * std::max(to_device.x_scale(), to_device.y_scale());
  if (pixels <= ColorRamp::kMaxSteps) table_ = shading.ramp.table(static_cast<size_t>(pixels));
}

Rgba8 Gradient::color_at(double t) const {
  t = std::min(std::max(t, 0.0), 1.0);
  if (table_.empty()) [[unlikely]] {
    return shading_.ramp.at(static_cast<float>(t));
  }
  return table_[static_cast<int>(t * static_cast<int>(table_.size() - 1) + 0.5)];
}

void Gradient::read_row(int x, int y, std::span<Rgba8> out) const {
  // Positions count from column 0, so a pixel's colour does not depend on where its row starts.
  const Point origin = from_device_ * Point{0.5, y + 0.5};
  // Writing bytes could change any member as far as the compiler knows, but not those of a copy.
  const Gradient gradient = *this;
  if (shading_.is_axial) {
    gradient.read_axial_row(origin, x, out);
  } else {
    gradient.read_radial_row(origin, x, out);
  }
}

void Gradient::read_axial_row(Point origin, double x, std::span<Rgba8> out) const {
  const double at_origin = dot(origin, end_);
  const double step = dot(from_device_.map_vector({1, 0}), end_);
  if (step == 0) {
    if (reaches(at_origin)) std::ranges::fill(out, color_at(at_origin));
    return;
  }
  for (Rgba8& pixel : out) {
    const double t = at_origin + step * x++;
    if (reaches(t)) pixel = color_at(t);
  }
}

// The circle of parameter t passes through p where a t^2 - 2 b t + c = 0. Of two such circles the
// later one paints over the earlier.
void Gradient::read_radial_row(Point origin, double x, std::span<Rgba8> out) const {
  const auto is_painted = [&](double t) {
    return reaches(t) && start_radius_ + radius_change_ * t >= 0;
  };
  const Point step = from_device_.map_vector({1, 0});
  const double a = dot(end_, end_) - radius_change_ * radius_change_;
  const bool is_linear = std::abs(a) < kLinearLimit;
  const double per_a = 1 / a;
  for (Rgba8& pixel : out) {
    const Point p = origin + step * x++;
    const double b = dot(p, end_) + start_radius_ * radius_change_;
    const double c = dot(p, p) - start_radius_ * start_radius_;
    const double middle = is_linear ? c / (2 * b) : b * per_a;
    // NaN, and so not painted, if no circle passes through.
    const double spread = is_linear ? 0 : std::sqrt(b * b - a * c) * std::abs(per_a);
    if (is_painted(middle + spread)) {
      pixel = color_at(middle + spread);
    } else if (is_painted(middle - spread)) {
      pixel = color_at(middle - spread);
    }
  }
}

}  // namespace pdf_interpret
