// The triangle and patch meshes of shading types 4 to 7.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "base/geometry/rect.h"
#include "base/support/bytes.h"
#include "draw/pdf-interpret/color/color_space.h"
#include "draw/pdf-interpret/shading/shading_function.h"

namespace pdf_interpret {

// What is interpolated across a mesh, each value from 0 to 255: the samples of a colour in the
// mesh's `sample_space`, or in its first place the position on the mesh's `ramp`.
using MeshColor = std::array<float, 4>;

struct MeshVertex {
  geometry::Point point;
  MeshColor color{};
};

// A tensor-product patch, which is also how a Coons patch is held.
struct Patch {
  // In the order of the stream: twelve around the boundary, then the four inner ones.
  std::array<geometry::Point, 16> points;
  // At points 0, 3, 6 and 9.
  std::array<MeshColor, 4> colors{};
};

// Either triangles or patches, in shading space. Later ones paint over earlier ones.
struct Mesh {
  std::vector<MeshVertex> vertices;
  std::vector<std::array<uint32_t, 3>> triangles;  // indices of vertices
  std::vector<Patch> patches;

  std::optional<ColorRamp> ramp;
  ColorSpace sample_space;  // of at most four components
};

enum class MeshKind { FreeForm = 4, Lattice = 5, Coons = 6, Tensor = 7 };

// The entries of the shading dictionary that say how its stream is packed.
struct MeshFormat {
  MeshKind kind = MeshKind::FreeForm;
  uint8_t bits_per_coordinate = 0;
  uint8_t bits_per_component = 0;
  uint8_t bits_per_flag = 0;      // not for a lattice
  uint32_t vertices_per_row = 0;  // only for a lattice
  Intervals decode;               // x, y, then the components
};

// Keeps every complete triangle or patch of data that is cut off. Nothing for an impossible
// format, or if the data starts by continuing an element that is not there.
std::optional<Mesh> read_mesh(support::Bytes data, const MeshFormat& format,
                              const ColorSpace& color_space,
                              std::optional<ShadingFunction> function);

}  // namespace pdf_interpret
