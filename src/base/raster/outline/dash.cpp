/*
 * Splits a polyline into the stretches that fall on dashes by walking a repeating pattern along
 * it. The lengths become running end positions once, in create. For each segment, cut skips the
 * part ahead of the window, follows the part within it and skips the rest. The place in the
 * pattern, index_ and position_, carries over between segments, so a dash can bend around a corner
 * while dash_ gathers its points. The budget is not restored by cut, so the polylines cut by one
 * Dasher share it.
 */
#include "base/raster/outline/dash.h"

#include <algorithm>

#include "base/support/work.h"

namespace raster {
namespace {

using geometry::Point;

constexpr double kShortestPeriod = 0.1;
// A dot is a dash that is too short to see but still has a direction, which its caps need.
constexpr double kDot = 1e-5;

// The part of a segment that lies in a rectangle, as fractions of its length.
struct Portion {
  double from = 0;
  double to = 1;

  // Narrows the portion to where start + t * change lies between the bounds. Going from 0 to 10
  // against 2 to 6 leaves 0.2 to 0.6, in either direction of travel.
  void confine(double start, double change, double low, double high) {
    if (change == 0) {
      if (start < low || start > high) from = 1;
      return;
    }
    const double a = (low - start) / change;
    const double b = (high - start) / change;
    from = std::max(from, std::min(a, b));
    to = std::min(to, std::max(a, b));
  }
};

}  // namespace

std::optional<Dasher> Dasher::create(std::span<const float> lengths, double phase, double scale,
                                     const geometry::Rect& window) {
  constexpr uint64_t kWorkPerLength = 10;
  support::spend_work(kWorkPerLength * lengths.size());
  Dasher dasher;
  double period = 0;
  // With an odd number of lengths, dashes and gaps swap places every other round.
  for (size_t i = 0; i < lengths.size() * (1 + lengths.size() % 2); ++i) {
    const double length = lengths[i % lengths.size()] * scale;
    if (length < 0) return std::nullopt;
    period += std::max(length, kDot);
    // Lengths 1, 2, 3 at scale 1 give the ends 1, 3, 6, 7, 9, 12, with dashes at the even indices.
    dasher.ends_.push_back(period);
  }
  // Also catches an empty array, whose period stays 0, and a NaN length, which spreads into the
  // sum.
  if (!std::isfinite(period) || period < kShortestPeriod) return std::nullopt;
  const double offset = std::fmod(phase * scale, period);
  // fmod keeps the sign of the phase: -1 in a period of 4 becomes 3.
  dasher.phase_ = offset < 0 ? offset + period : std::isnan(offset) ? 0 : offset;
  dasher.window_ = window;
  return dasher;
}

void Dasher::cut(const Polyline& line, PolylineSink sink) {
  index_ = 0;
  position_ = 0;
  skip(phase_);
  for (size_t i = 1; i < line.points.size(); ++i) {
    const Point from = line.points[i - 1];
    const Point to = line.points[i];
    Portion seen;
    seen.confine(from.x, to.x - from.x, window_.x0, window_.x1);
    seen.confine(from.y, to.y - from.y, window_.y0, window_.y1);
    // An unseen segment must be skipped exactly once, so only the first of the branches below may
    // run.
    if (seen.from >= seen.to) seen = {1, 1};
    const double length = (to - from).length();
    if (seen.from > 0) {
      end_dash(sink);
      skip(seen.from * length);
    }
    if (seen.from < seen.to) {
      follow(lerp(from, to, seen.from), seen.to < 1 ? lerp(from, to, seen.to) : to, sink);
    }
    if (seen.to < 1) {
      end_dash(sink);
      skip((1 - seen.to) * length);
    }
  }
  end_dash(sink);
}

void Dasher::next_element() {
  position_ = ends_[index_];
  if (++index_ == ends_.size()) {
    index_ = 0;
    position_ = 0;
  }
}

void Dasher::skip(double distance) {
  if (distance == 0) return;
  position_ = std::fmod(position_ + distance, ends_.back());
  // A position right on an end belongs to the element after it.
  index_ = std::ranges::upper_bound(ends_, position_) - ends_.begin();
}

void Dasher::follow(Point from, Point to, PolylineSink sink) {
  const double length = (to - from).length();
  if (is_in_dash() && dash_.empty()) dash_.push_back(from);
  double done = 0;
  for (; budget_ > 0 && ends_[index_] - position_ < length - done; --budget_) {
    done += ends_[index_] - position_;
    // This point ends a dash or, in a gap, starts the next one. That is why end_dash has to come
    // before next_element changes the index.
    dash_.push_back(lerp(from, to, done / length));
    if (is_in_dash()) end_dash(sink);
    next_element();
  }
  position_ += length - done;
  if (budget_ == 0 && dash_.empty()) dash_.push_back(from);
  if (!dash_.empty()) dash_.push_back(to);
}

void Dasher::end_dash(PolylineSink sink) {
  if (dash_.size() > 1) sink({dash_, false});
  dash_.clear();
}

}  // namespace raster
