/*
 * Maps a path and reports each of its subpaths as a polyline, with curves cut into equal steps of
 * their parameter. All points are checked before the first report, so a failure leaves the sink
 * untouched. The points gather in the caller's scratch vector, which is reused for each subpath,
 * so a reported polyline is valid only during the call to the sink.
 */
#include "base/raster/outline/flatten.h"

#include <algorithm>

#include "base/support/work.h"

namespace raster {
namespace {

using geometry::Point;
using geometry::Verb;

constexpr double kTolerance = 0.05;
constexpr double kMaxSegments = 256;
// Products of such coordinates are still finite.
constexpr double kLargestCoordinate = 1e100;

bool is_usable(Point p) {
  // Comparisons with NaN are false, so NaN is refused here too.
  return std::abs(p.x) < kLargestCoordinate && std::abs(p.y) < kLargestCoordinate;
}

// Continues `points` with the cubic curve from the last of them.
void append_curve(std::vector<Point>& points, Point p1, Point p2, Point p3, CurveEnds ends) {
  const Point p0 = points.back();
  const Point first_bend = p0 - 2 * p1 + p2;
  const Point second_bend = p1 - 2 * p2 + p3;
  // Wang's bound on the number of equal steps.
  const double bend =
      std::sqrt(std::max(dot(first_bend, first_bend), dot(second_bend, second_bend)));
  // The factor is 15 at this tolerance: a bend of 60 gives the root of 900, so 31 steps. The cap
  // has to come before the cast, as a huge bend would not fit an int.
  const int steps =
      1 + static_cast<int>(std::min(std::sqrt(bend * (0.75 / kTolerance)), kMaxSegments));
  support::spend_on_growth(points, steps + 2);
  const Point linear = 3 * (p1 - p0);
  const Point square = 3 * first_bend;
  const Point cube = second_bend - first_bend;
  const double step = 1.0 / steps;
  const auto append = [&](double t) {
    points.push_back(p0 + t * (linear + t * (square + t * cube)));
  };
  // A point this close to the end makes the first segment run nearly along the tangent, whatever
  // the length of a full step.
  if (ends == CurveEnds::Tangents) append(step / 64);
  for (int i = 1; i < steps; ++i) append(i * step);
  if (ends == CurveEnds::Tangents) append(1 - step / 64);
  // The end is taken as given, so rounding cannot part it from the next segment.
  points.push_back(p3);
}

}  // namespace

bool flatten(const geometry::Path& path, const geometry::Affine& transform, CurveEnds ends,
             std::vector<Point>& scratch, PolylineSink sink) {
  if (!std::ranges::all_of(path.points(), [&](Point p) { return is_usable(transform * p); })) {
    return false;
  }
  std::vector<Point>& points = scratch;
  points.clear();
  bool follows_close = false;
  path.for_each([&](Verb verb, std::span<const Point> given) {
    const auto at = [&](size_t i) { return transform * given[i]; };
    if (points.empty() && !given.empty()) points.push_back(at(0));
    switch (verb) {
      case Verb::MoveTo:
        if (points.size() > 1) sink({points, false});
        points.assign(1, at(0));
        break;
      case Verb::LineTo: points.push_back(at(0)); break;
      case Verb::QuadTo:
        // The same curve as a cubic: each inner control point lies two thirds of the way from an
        // end to the quadratic one.
        append_curve(points, lerp(points.back(), at(0), 2.0 / 3), lerp(at(1), at(0), 2.0 / 3),
                     at(1), ends);
        break;
      case Verb::CurveTo: append_curve(points, at(0), at(1), at(2), ends); break;
      case Verb::Close:
        // Closing twice in a row would otherwise report an extra polyline of zero length.
        if (points.empty() || follows_close) break;
        points.push_back(points.front());
        sink({points, true});
        // What follows without a new MoveTo starts from the first point of the closed subpath.
        points.resize(1);
        break;
    }
    follows_close = verb == Verb::Close;
  });
  if (points.size() > 1) sink({points, false});
  return true;
}

}  // namespace raster
