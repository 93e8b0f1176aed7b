#pragma once

#include <span>

#include "base/geometry/affine.h"
#include "draw/pdf-interpret/shading/shading.h"

namespace pdf_interpret {

// An axial or radial shading in device space. It borrows the shading.
class Gradient {
 public:
  Gradient(const RadialAxial& shading, const geometry::Affine& to_device,
           const geometry::Affine& from_device);

  // Sets those of the pixels from (x, y) rightward that the gradient covers. Any thread may call.
  void read_row(int x, int y, std::span<Rgba8> out) const;

 private:
  void read_axial_row(geometry::Point origin, double x, std::span<Rgba8> out) const;
  void read_radial_row(geometry::Point origin, double x, std::span<Rgba8> out) const;

  // Whether the gradient reaches as far as `t`, where its ends are 0 and 1. False for NaN.
  bool reaches(double t) const { return t >= lowest_ && t <= highest_; }
  Rgba8 color_at(double t) const;

  const RadialAxial& shading_;
  // To shading space with the start at the origin, and with the distance between the ends as its
  // unit, so that the size of the gradient has no bearing on precision.
  geometry::Affine from_device_;
  geometry::Point end_;
  double start_radius_;
  double radius_change_;
  double lowest_;
  double highest_;
  std::span<const Rgba8> table_;  // empty if the gradient is too long for one
};

}  // namespace pdf_interpret
