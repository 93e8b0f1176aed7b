#pragma once

#include <span>
#include <vector>

#include "base/geometry/path.h"
#include "base/support/functional.h"

namespace raster {

// A subpath of straight segments. It has at least one, which may be of zero length. A closed one
// ends with its first point.
struct Polyline {
  std::span<const geometry::Point> points;
  bool is_closed = false;
};

using PolylineSink = support::FunctionRef<void(const Polyline&)>;

// Whether a curve starts and ends with a short segment along its tangent, as the caps and joins of
// a wide stroke need.
enum class CurveEnds { Chords, Tangents };

// Maps the path and replaces its curves by segments that stray no visible part of a unit from them.
// False, with nothing reported, if a coordinate is not a usable number.
bool flatten(const geometry::Path& path, const geometry::Affine& transform, CurveEnds ends,
             std::vector<geometry::Point>& scratch, PolylineSink sink);

}  // namespace raster
