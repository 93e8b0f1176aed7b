#include "base/raster/outline/outliner.h"

#include <agg_math_stroke.h>

#include "base/raster/outline/dash.h"
#include "base/raster/outline/flatten.h"
#include "base/support/enum_table.h"
#include "base/support/work.h"

namespace raster {
namespace {

using geometry::Affine;
using geometry::Point;

// In pixels: the ends of a thinner stroke do not show their direction.
constexpr double kWideStroke = 3;
// The round caps of one wide dash take hundreds of edges. Beyond this many, the line is solid.
constexpr size_t kMaxDashedEdges = size_t{1} << 22;
constexpr uint64_t kWorkPerPoint = 10;

// Draws the outline of a stroke around polylines. It works in pen space: the path's own space,
// scaled so that no unit grows longer than a pixel on the device.
class Pen {
 public:
  // `scale` leads from the lengths of the style to pen space.
  Pen(const Stroke& style, double scale, const Affine& to_device, EdgeList& edges,
      std::vector<Point>& corners)
      : out_{to_device, edges},
        corners_(corners),
        draws_dots_(style.line_cap == LineCap::Round),
        is_widened_(style.line_width < style.least_width) {
    constexpr support::EnumTable<LineCap, agg::line_cap_e> kCaps = {
        {{LineCap::Butt, agg::butt_cap},
         {LineCap::Round, agg::round_cap},
         {LineCap::Square, agg::square_cap}}};
    constexpr support::EnumTable<LineJoin, agg::line_join_e> kJoins = {
        {{LineJoin::Miter, agg::miter_join_revert},
         {LineJoin::Round, agg::round_join},
         {LineJoin::Bevel, agg::bevel_join}}};
    const double width = style.drawn_width() * scale;
    math_.width(width);
    if (is_widened_ && style.line_cap != LineCap::Butt) overhang_ = style.line_width * scale / 2;
    math_.line_cap(is_widened_ ? agg::butt_cap : kCaps[style.line_cap]);
    math_.line_join(kJoins[style.line_join]);
    math_.inner_join(agg::inner_jag);
    math_.miter_limit(style.miter_limit >= 1 ? style.miter_limit : 1);
    // Bounds the number of segments in the arcs of a very wide stroke.
    math_.approximation_scale(std::min(4.0, 4000 / width));
  }

  // Whether the strokes so far keep turning back on themselves, as those of noisy data do.
  bool has_tangled() const {
    constexpr size_t kFewTurns = 32;
    return close_turns_ > kFewTurns && close_turns_ > joins_ / 8;
  }

  void trace(const Polyline& line) {
    collect_corners(line);
    // Round joins, too, would lengthen a widened line that only runs there and back.
    const bool is_loop = line.is_closed && corners_.size() > (is_widened_ ? 2 : 1);
    if (corners_.size() == 1) {
      // A point gives no direction, which other caps need (ISO 32000-2, 8.5.3.2).
      if (!draws_dots_) return;
      corners_.push_back(corners_[0] + Point{kSamePoint, 0});
      if (corners_[0] == corners_[1]) return;
    }
    if (!is_loop && overhang_ > 0) lengthen();
    trace_side(is_loop);
    if (is_loop) out_.edges.close();
    // The way there and back already leads around the line.
    if (is_loop && corners_.size() == 2) return;
    std::ranges::reverse(corners_);
    trace_side(is_loop);
    out_.edges.close();
  }

 private:
  static constexpr double kSamePoint = 1e-6;

  // The library's receiver of vertices.
  struct Output {
    using value_type = Point;
    void remove_all() {}
    void add(Point p) { edges.add(to_device * p); }

    Affine to_device;
    EdgeList& edges;
  };

  static bool coincide(Point a, Point b) { return dot(a - b, a - b) < kSamePoint * kSamePoint; }
  static agg::vertex_dist vertex(Point p) { return {p.x, p.y}; }

  void collect_corners(const Polyline& line) {
    corners_.assign(1, line.points[0]);
    for (const Point p : line.points) {
      if (!coincide(p, corners_.back())) corners_.push_back(p);
    }
    while (line.is_closed && corners_.size() > 1 && coincide(corners_.back(), corners_[0])) {
      corners_.pop_back();
    }
  }

  void lengthen() {
    const auto away_from = [this](Point inner, Point end) {
      const Point step = end - inner;
      return end + overhang_ / step.length() * step;
    };
    const size_t last = corners_.size() - 1;
    const Point start = away_from(corners_[1], corners_[0]);
    corners_[last] = away_from(corners_[last - 1], corners_[last]);
    corners_[0] = start;
  }

  void trace_side(bool is_loop) {
    const size_t count = corners_.size();
    Point before = is_loop ? corners_.back() : corners_[0];
    double arriving = (corners_[is_loop ? 0 : 1] - before).length();
    if (!is_loop) math_.calc_cap(out_, vertex(before), vertex(corners_[1]), arriving);
    for (size_t i = is_loop ? 0 : 1; i < (is_loop ? count : count - 1); ++i) {
      const Point corner = corners_[i];
      const Point after = corners_[i + 1 < count ? i + 1 : 0];
      const double leaving = (after - corner).length();
      count_join(corner - before, after - corner, arriving, leaving);
      math_.calc_join(out_, vertex(before), vertex(corner), vertex(after), arriving, leaving);
      before = corner;
      arriving = leaving;
    }
  }

  // Turns close if it is a sharp one that stays within a pixel of the line.
  void count_join(Point arrival, Point departure, double arriving, double leaving) {
    constexpr double kSharp = 0.7;
    ++joins_;
    close_turns_ += dot(arrival, departure) < kSharp * arriving * leaving &&
                    std::abs(cross(arrival, departure)) < arriving;
  }

  Output out_;
  std::vector<Point>& corners_;
  const bool draws_dots_;
  // No shape of cap shows on a widened line. It goes on past its ends as far as its own width asks.
  const bool is_widened_;
  double overhang_ = 0;
  agg::math_stroke<Output> math_;
  size_t joins_ = 0;
  size_t close_turns_ = 0;
};

}  // namespace

const EdgeList& Outliner::fill(const geometry::Path& path, const Affine& transform,
                               const Area& window) {
  edges_.reset(window);
  support::spend_work(kWorkPerPoint * path.points().size());
  if (window.touched_by(path.control_bounds(transform)).is_empty()) return edges_;
  flatten(path, transform, CurveEnds::Chords, points_, [&](const Polyline& line) {
    for (const Point p : line.points) edges_.add(p);
    edges_.close();
  });
  return edges_;
}

const EdgeList& Outliner::stroke(const geometry::Path& path, const Affine& transform,
                                 const Stroke& style, const Area& window) {
  edges_.reset(window);
  support::spend_work(kWorkPerPoint * path.points().size());
  const double scale = transform.max_scale();
  const double width = style.drawn_width() * scale;
  const Affine to_device = transform * Affine::scale(1 / scale);
  const auto to_pen = to_device.inverse();
  if (window.is_empty() || !to_pen || !(width > 1e-6 && width < 1e100)) return edges_;

  const double reach = style.reach() * scale + 1;
  const geometry::Rect near = to_pen->map_bounds(window.rect()).inflated(reach, reach);
  if (!path.control_bounds(Affine::scale(scale)).overlaps(near)) return edges_;

  Pen pen(style, scale, to_device, edges_, corners_);
  const CurveEnds ends = width > kWideStroke ? CurveEnds::Tangents : CurveEnds::Chords;
  if (auto dasher = Dasher::create(style.dash_array, style.dash_offset, scale, near)) {
    const auto has_room = [&] { return edges_.edges().size() <= kMaxDashedEdges; };
    const auto trace_dash = [&](const Polyline& dash) {
      if (has_room()) pen.trace(dash);
    };
    flatten(path, Affine::scale(scale), ends, points_,
            [&](const Polyline& line) { dasher->cut(line, trace_dash); });
    edges_.is_tangled = pen.has_tangled();
    if (has_room()) return edges_;
    edges_.reset(window);
  }
  flatten(path, Affine::scale(scale), ends, points_,
          [&](const Polyline& line) { pen.trace(line); });
  edges_.is_tangled = pen.has_tangled();
  return edges_;
}

}  // namespace raster
