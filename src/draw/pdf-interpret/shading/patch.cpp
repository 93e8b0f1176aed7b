#include "draw/pdf-interpret/shading/patch.h"

#include <algorithm>
#include <cmath>

#include "base/support/checked.h"

namespace pdf_interpret {
namespace {

using geometry::Point;
using Curve = std::array<Point, 4>;

constexpr int kMaxCells = 19;
constexpr double kEnlargement = 1.025;
// The length in pixels below which a cell need not be divided for its size alone.
constexpr double kSmallCell = 6;
// How far the flat colours of two triangles may be off in the middle of their cell.
constexpr double kColorTolerance = 1;

// The number in the stream of the control point p(u, v).
constexpr size_t kStreamOrder[4][4] = {
    {0, 1, 2, 3}, {11, 12, 13, 4}, {10, 15, 14, 5}, {9, 8, 7, 6}};

Curve curve_along_v(const Patch& patch, size_t u) {
  const auto& order = kStreamOrder[u];
  const auto& p = patch.points;
  return {p[order[0]], p[order[1]], p[order[2]], p[order[3]]};
}

Curve curve_along_u(const Patch& patch, size_t v) {
  const auto p = [&](size_t u) { return patch.points[kStreamOrder[u][v]]; };
  return {p(0), p(1), p(2), p(3)};
}

Point point_at(const Curve& c, double t) {
  const double s = 1 - t;
  return s * s * s * c[0] + 3 * s * s * t * c[1] + 3 * s * t * t * c[2] + t * t * t * c[3];
}

MeshColor mix(const MeshColor& from, const MeshColor& to, double t) {
  const auto part = static_cast<float>(t);
  MeshColor color;
  for (size_t i = 0; i < color.size(); ++i) color[i] = from[i] * (1 - part) + to[i] * part;
  return color;
}

// The pieces that a curve needs to be short and flat enough.
double pieces_for(const Curve& c) {
  const auto squared = [](Point p) { return dot(p, p); };
  const double bend =
      std::sqrt(std::max(squared(c[0] - 2 * c[1] + c[2]), squared(c[1] - 2 * c[2] + c[3])));
  return std::max((c[3] - c[0]).length() / kSmallCell, std::sqrt(0.75 * bend / kPatchTolerance));
}

int cell_count(double pieces) {
  return std::clamp(support::saturate_cast<int>(std::ceil(pieces)), 1, kMaxCells);
}

// Along u and along v.
std::pair<int, int> grid_size(const Patch& patch) {
  double along_u = 0;
  double along_v = 0;
  double twist = 0;
  for (size_t i = 0; i < 4; ++i) {
    along_u = std::max(along_u, pieces_for(curve_along_u(patch, i)));
    along_v = std::max(along_v, pieces_for(curve_along_v(patch, i)));
    const auto& c = patch.colors;
    twist = std::max<double>(twist, std::abs(c[0][i] - c[1][i] + c[2][i] - c[3][i]));
  }
  // No colour needs cells much smaller than a pixel.
  const double for_color =
      std::min(std::sqrt(twist / (4 * kColorTolerance)), kSmallCell * std::max(along_u, along_v));
  return {cell_count(std::max(along_u, for_color)), cell_count(std::max(along_v, for_color))};
}

Triangle enlarged(const MeshVertex& a, const MeshVertex& b, const MeshVertex& c) {
  const Point centroid = (a.point + b.point + c.point) * (1.0 / 3);
  Triangle triangle{a, b, c};
  for (MeshVertex& vertex : triangle) vertex.point = lerp(centroid, vertex.point, kEnlargement);
  return triangle;
}

using GridLine = std::array<MeshVertex, kMaxCells + 1>;

void fill_line(const Patch& patch, double u, int cells, GridLine& line) {
  Curve curve;
  for (size_t v = 0; v < 4; ++v) curve[v] = point_at(curve_along_u(patch, v), u);
  const MeshColor first = mix(patch.colors[0], patch.colors[3], u);
  const MeshColor last = mix(patch.colors[1], patch.colors[2], u);
  for (int j = 0; j <= cells; ++j) {
    const double v = static_cast<double>(j) / cells;
    line[j] = {point_at(curve, v), mix(first, last, v)};
  }
}

}  // namespace

void to_triangles(const Patch& patch, support::FunctionRef<void(const Triangle&)> paint) {
  const auto [u_cells, v_cells] = grid_size(patch);
  std::array<GridLine, 2> lines;
  fill_line(patch, 0, v_cells, lines[0]);
  for (int i = 0; i < u_cells; ++i) {
    const GridLine& line = lines[i % 2];
    GridLine& next = lines[1 - i % 2];
    fill_line(patch, static_cast<double>(i + 1) / u_cells, v_cells, next);
    for (int j = 0; j < v_cells; ++j) {
      paint(enlarged(line[j], next[j], line[j + 1]));
      paint(enlarged(next[j], next[j + 1], line[j + 1]));
    }
  }
}

}  // namespace pdf_interpret
