#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/geometry/affine.h"
#include "base/support/work.h"
#include "draw/pdf-interpret/color/rgba.h"
#include "draw/pdf-interpret/shading/mesh.h"
#include "draw/pdf-interpret/shading/patch.h"

namespace pdf_interpret {

// A mesh sampled at the centres of the device pixels of an area. It borrows the mesh.
class MeshRaster {
 public:
  MeshRaster(const Mesh& mesh, const geometry::Affine& to_device, const geometry::Rect& area);

  // Sets those of the pixels from (x, y) rightward that the mesh covers. Any thread may call.
  void read_row(int x, int y, std::span<Rgba8> out) const;

 private:
  void paint_patch(Patch patch, const geometry::Affine& to_device);
  // Paints the pixels whose centre lies inside the triangle or within `margin` of its sides.
  void paint_triangle(const Triangle& triangle, double margin);
  void paint_span(size_t pixel, int count, MeshColor color, const MeshColor& step);

  void convert_samples(size_t pixel, std::span<Rgba8> out) const;

  const Mesh& mesh_;
  std::span<const Rgba8> ramp_;  // empty if the mesh has none
  int left_ = 0;
  int top_ = 0;
  int width_ = 0;
  int height_ = 0;
  // Four bytes for each pixel: its colour from the ramp, or else its samples.
  std::vector<std::array<uint8_t, 4>> values_;
  std::vector<uint8_t> covered_;
  // Pixels and rows that may still be painted, which bounds the time that overlap can take.
  int64_t work_left_ = 0;
  support::WorkTally work_;
};

}  // namespace pdf_interpret
