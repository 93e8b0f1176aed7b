/*
 * Unpacks the bit stream of a mesh shading into triangles or patches whose colours are ready to
 * interpolate. `read_mesh` checks the format, builds the ramp if there is a function, and hands
 * one `FieldReader` to the routine for the kind of mesh. The reader moves through the data in
 * stream order and remembers having run out, so a routine reads an element, asks `ok`, and drops
 * what was cut off. Triangles refer to vertices by index, while a patch holds its own points.
 */
#include "draw/pdf-interpret/shading/mesh.h"

#include <algorithm>
#include <cmath>

#include "base/support/bits.h"

namespace pdf_interpret {
namespace {

using geometry::Point;

// A byte of data can spell a vertex and three a patch. What lies beyond these counts is dropped.
constexpr size_t kMaxVertices = size_t{1} << 22;
constexpr size_t kMaxPatches = size_t{1} << 19;

constexpr size_t kBoundaryPoints = 12;

// Reads the fields of a mesh stream. Once the data has run out, all fields are zero and `ok` is
// false, so a caller checks once for each element.
class FieldReader {
 public:
  FieldReader(support::Bytes data, const MeshFormat& format, const ColorSpace& space, bool has_ramp)
      : bits_(data),
        format_(format),
        space_(space.underlying()),
        sample_ranges_(space_.default_decode_arr(8)),
        components_(has_ramp ? 1 : format.decode.size() - 2),
        has_ramp_(has_ramp) {}

  bool ok() const { return ok_; }
  void align() { bits_.align(); }

  // A colour with too many components for a MeshColor, or too few for its space, becomes RGB here.
  bool converts_to_rgb() const {
    // A four-component space keeps its samples if the stream has four components, as 4 > 4 is
    // false. If the stream has only three, the colour is turned into RGB.
    return !has_ramp_ && space_.num_components() > std::min(components_.size(), MeshColor().size());
  }

  uint32_t read_flag() { return read(format_.bits_per_flag); }

  Point read_point() {
    const float x = read_value(format_.bits_per_coordinate, format_.decode[0]);
    const float y = read_value(format_.bits_per_coordinate, format_.decode[1]);
    return {x, y};
  }

  // With a ramp the stream holds one value, read as a position from 0 to 255, since its `decode`
  // range went to the ramp. Otherwise every component is read, even those beyond the space's own,
  // because the next field starts after them.
  MeshColor read_color() {
    if (has_ramp_) return {read_value(format_.bits_per_component, {0, 255})};
    for (size_t i = 0; i < components_.size(); ++i) {
      components_[i] = read_value(format_.bits_per_component, format_.decode[2 + i]);
    }
    if (converts_to_rgb()) {
      const Rgba8 color = space_.to_rgba8(components_);
      return {static_cast<float>(color.r), static_cast<float>(color.g),
              static_cast<float>(color.b)};
    }
    MeshColor samples{};
    for (size_t i = 0; i < sample_ranges_.size(); ++i) {
      samples[i] = 255 * sample_ranges_[i].fraction_of(components_[i]);
    }
    return samples;
  }

  MeshVertex read_vertex() {
    const MeshVertex vertex{read_point(), read_color()};
    align();
    return vertex;
  }

 private:
  uint32_t read(unsigned width) {
    const auto field = bits_.read(width);
    ok_ = ok_ && field;
    return ok_ ? *field : 0;
  }

  float read_value(unsigned width, Interval range) {
    // The shift is done in 64 bits because a width may be 32: the largest value is then
    // 4294967295, and shifting a 32-bit number that far is undefined.
    const auto largest = static_cast<float>((uint64_t{1} << width) - 1);
    return range.at(static_cast<float>(read(width)), largest);
  }

  support::BitReader bits_;
  const MeshFormat& format_;
  // Must be declared before `sample_ranges_`, whose initializer uses it.
  ColorSpace space_;
  Intervals sample_ranges_;
  Components components_;  // of the colour being read
  bool has_ramp_;
  bool ok_ = true;
};

bool read_free_form_triangles(FieldReader& reader, Mesh& mesh) {
  const auto read_vertex = [&] {
    const uint32_t flag = reader.read_flag();
    mesh.vertices.push_back(reader.read_vertex());
    return flag;
  };
  while (mesh.vertices.size() < kMaxVertices) {
    const auto index = static_cast<uint32_t>(mesh.vertices.size());
    const uint32_t flag = read_vertex();
    // Each vertex has its own flag. Those of the second and third vertex are read only to stay in
    // step with the data.
    if (flag == 0) {
      read_vertex();
      read_vertex();
    }
    // Comes before any triangle is made, because a flag past the end of the data reads as 0.
    // Cutting back to `index` drops the one or three vertices just added.
    if (!reader.ok()) {
      mesh.vertices.resize(index);
      break;
    }
    if (flag == 0) {
      mesh.triangles.push_back({index, index + 1, index + 2});
    } else if (mesh.triangles.empty()) {
      return false;
    } else if (flag <= 2) {
      // After the triangle {0, 1, 2}, vertex 3 makes {1, 2, 3} with flag 1 and {0, 2, 3} with flag
      // 2.
      const auto [a, b, c] = mesh.triangles.back();
      mesh.triangles.push_back({flag == 1 ? b : a, c, index});
    } else {
      mesh.vertices.pop_back();
    }
  }
  return true;
}

void read_lattice_triangles(FieldReader& reader, uint32_t row_length, Mesh& mesh) {
  while (mesh.vertices.size() < kMaxVertices) {
    const MeshVertex vertex = reader.read_vertex();
    if (!reader.ok()) break;
    mesh.vertices.push_back(vertex);
  }
  // Drops an unfinished last row: 11 vertices in rows of 4 become 8. `is_valid` has made sure that
  // the divisor is not zero.
  mesh.vertices.resize(mesh.vertices.size() / row_length * row_length);
  // A cell is `below`, the vertex after it and the two above them. In rows of 3, vertex 3 gives
  // {0, 3, 1} and {4, 3, 1}, while vertex 5 is skipped because it ends its row.
  for (uint32_t below = row_length; below < mesh.vertices.size(); ++below) {
    if ((below + 1) % row_length == 0) continue;
    const uint32_t above = below - row_length;
    mesh.triangles.push_back({above, below, above + 1});
    mesh.triangles.push_back({below + 1, below, above + 1});
  }
}

// The inner points that make a tensor-product surface equal to the Coons surface of its boundary
// (ISO 32000-1, 8.7.4.5.8). The formula is the same for each corner, turned by three points.
void add_inner_points(Patch& patch) {
  // The weights add up to 9, so after the division the inner points move along with the boundary.
  // Corner 1 starts at point 3 and fills point 13.
  for (size_t corner = 0; corner < 4; ++corner) {
    const auto p = [&](size_t i) { return patch.points[(3 * corner + i) % kBoundaryPoints]; };
    patch.points[kBoundaryPoints + corner] =
        (-4 * p(0) + 6 * (p(1) + p(11)) - 2 * (p(3) + p(9)) + 3 * (p(4) + p(8)) - p(6)) * (1.0 / 9);
  }
}

// Starts `patch` with the edge of `previous` that begins at its corner number `flag`.
void share_edge(const Patch& previous, uint32_t flag, Patch& patch) {
  // Flag 3 copies points 9, 10, 11 and 0 with colours 3 and 0, as the boundary is closed.
  for (size_t i = 0; i < 4; ++i) {
    patch.points[i] = previous.points[(3 * flag + i) % kBoundaryPoints];
  }
  for (size_t i = 0; i < 2; ++i) patch.colors[i] = previous.colors[(flag + i) % 4];
}

bool read_patches(FieldReader& reader, MeshKind kind, Mesh& mesh) {
  const size_t point_count = kind == MeshKind::Coons ? kBoundaryPoints : 16;
  while (mesh.patches.size() < kMaxPatches) {
    const uint32_t flag = reader.read_flag();
    if (flag > 3) break;
    Patch patch;
    if (flag != 0) {
      if (mesh.patches.empty()) return false;
      share_edge(mesh.patches.back(), flag, patch);
    }
    // A continuing patch already has four points and two colours, so a Coons patch then reads 8
    // points and 2 colours instead of 12 and 4.
    for (size_t i = flag == 0 ? 0 : 4; i < point_count; ++i) patch.points[i] = reader.read_point();
    for (size_t i = flag == 0 ? 0 : 2; i < 4; ++i) patch.colors[i] = reader.read_color();
    if (!reader.ok()) break;
    if (kind == MeshKind::Coons) add_inner_points(patch);
    mesh.patches.push_back(patch);
  }
  return true;
}

bool is_valid(const MeshFormat& format) {
  const auto is_width = [](unsigned bits) { return bits >= 1 && bits <= 32; };
  return is_width(format.bits_per_coordinate) && is_width(format.bits_per_component) &&
         format.decode.size() >= 2 &&
         (format.kind == MeshKind::Lattice ? format.vertices_per_row > 0
                                           : is_width(format.bits_per_flag));
}

}  // namespace

std::optional<Mesh> read_mesh(support::Bytes data, const MeshFormat& format,
                              const ColorSpace& color_space,
                              std::optional<ShadingFunction> function) {
  // Must precede the reader, which subtracts 2 from the size of `decode`.
  if (!is_valid(format)) return std::nullopt;
  Mesh mesh;
  if (function) {
    if (format.decode.size() < 3) return mesh;
    mesh.ramp.emplace(*std::move(function), format.decode[2], color_space);
  }
  FieldReader reader(data, format, color_space, mesh.ramp.has_value());
  mesh.sample_space =
      reader.converts_to_rgb() ? ColorSpace::device_rgb() : color_space.underlying();
  switch (format.kind) {
    case MeshKind::FreeForm:
      if (!read_free_form_triangles(reader, mesh)) return std::nullopt;
      break;
    case MeshKind::Lattice: read_lattice_triangles(reader, format.vertices_per_row, mesh); break;
    case MeshKind::Coons:
    case MeshKind::Tensor:
      if (!read_patches(reader, format.kind, mesh)) return std::nullopt;
      break;
  }
  return mesh;
}

}  // namespace pdf_interpret
