// Letter-spaced numbers with signs, such as "1/2" or "12:30". They are read in one piece, though
// only the digit after a sign tells that this belongs to the number.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "api/pdf-engine/text/gaps.h"
#include "api/pdf-engine/text/span.h"

namespace pdf_engine::text {

// The number at the end of the last span, while it may go on.
class SpacedNumber {
 public:
  explicit SpacedNumber(Detail detail) : detail_(detail) {}

  // Whether the last glyph is a sign with which a number may go on, or the digit after it.
  bool is_open() const { return end_.has_value(); }
  // For a glyph that `support::is_number_spacing` parts from the span.
  // Whether it is such a sign, at `pen`. No blank is then added after the number, which ends at
  // `end`.
  bool start(const TextSpan& span, const Gaps::Edge& end, geometry::Point pen);
  // Whether it is the digit after the sign.
  bool goes_on(const TextSpan& span) const;

  // Adds the blank after all, unless there is a digit that stands apart from what follows it too.
  void end(std::vector<TextSpan>& spans, Gaps& gaps, bool is_apart = true);

 private:
  const Detail detail_;
  std::optional<Gaps::Edge> end_;  // of the digits before the sign
  geometry::Point sign_;
};

}  // namespace pdf_engine::text
