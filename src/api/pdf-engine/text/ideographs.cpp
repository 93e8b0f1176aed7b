#include "api/pdf-engine/text/ideographs.h"

#include <cmath>

namespace pdf_engine::text {
namespace {

// Two glyphs may be a short line above another. Those with a blank between may be labels, one to a
// line, unless one starts the text.
constexpr size_t kFewestSteps = 2;
constexpr double kWidestStep = 0.3;
constexpr double kWidestBlank = 1.2;

// In em, or infinite if they do not stand in one line, in this order.
double gap_in_line(const Placement& last, const Placement& next) {
  const geometry::Point jump = next.pen - last.end();
  const bool are_in_line = last.quarter_turns() == next.quarter_turns() &&
                           std::abs(cross(next.direction, jump)) < 0.2 * next.em;
  const double gap = dot(next.direction, jump) / next.em;
  return are_in_line && gap > -0.25 ? gap : INFINITY;
}

}  // namespace

Placement Ideographs::add(const Placement& placed, Placement& last, std::vector<TextSpan>& spans) {
  const Placement turned = placed.turned();
  if (gap_in_line(last, turned) < kWidestBlank) {
    stack_.clear();
    return turned;
  }
  if (!stack_.empty()) {
    const bool is_sure = gap_in_line(stack_.back(), placed) < kWidestBlank;
    const double step = gap_in_line(stack_.back(), turned);
    steps_ += step < kWidestStep;
    if (is_sure || steps_ == kFewestSteps) {
      const size_t first = spans.size() - stack_.size();
      for (size_t i = 0; i < stack_.size(); ++i) stack_[i].place(spans[first + i]);
      last = stack_.back();
      stack_.clear();
      return is_sure ? placed : turned;
    }
    if (step >= kWidestBlank) stack_.clear();
  }
  if (stack_.empty()) steps_ = 0;
  stack_.push_back(turned);
  return placed;
}

}  // namespace pdf_engine::text
