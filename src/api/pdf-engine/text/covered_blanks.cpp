#include <cmath>
#include <optional>
#include <utility>

#include "api/pdf-engine/text/span_builder.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_engine::text {

using geometry::Point;

namespace {

// Whether two points are as far along the line of a glyph.
bool meet(const Placement& glyph, Point a, Point b) {
  return support::meet(dot(glyph.direction, b - a) / glyph.em);
}

}  // namespace

// Some producers move the pen back over a blank, or draw it over the letter before. It parts
// nothing if the next letter goes on from there. This says so where the pen has moved back already.
bool SpanBuilder::is_idle_blank(const Placement& blank) {
  end_below_blank_.reset();
  if (spans_.empty()) return false;
  const Point end = last_.visible_end();
  if (pending_adjustment_ > 0 && meet(blank, blank.visible_end(), end)) return true;
  std::string_view before = spans_.back().text;
  const bool follows_letter = last_.advance > last_.padding && !before.empty() &&
                              !support::is_mark(support::pop_last_code_point(before));
  if (follows_letter && lies_over_last(blank)) end_below_blank_ = end;
  return false;
}

// Drops the blank before a glyph if it turns out to be one of those.
void SpanBuilder::drop_idle_blank(std::string_view text, const Placement& next) {
  const auto letter_end = std::exchange(end_below_blank_, std::nullopt);
  begins_with_blank_ = false;
  if (spans_.empty() || !spans_.back().text.ends_with(' ')) return;
  TextSpan& span = spans_.back();
  const bool goes_on = letter_end ? meet(next, next.pen, *letter_end)
                                  : pending_adjustment_ > 0 && meet(next, next.pen, last_.pen);
  if (!goes_on) {
    if (span.text != " " || !covers_last(text, next)) return;
    span.covers_blank = text != "/";
  }
  span.text.pop_back();
  if (span.text.empty()) next.place(span);
  blank_start_.reset();
  last_.pen = next.pen;
  last_.advance = last_.padding = 0;
}

// Whether a right-to-left letter, or the slash of a date, starts where the last glyph does, or a
// little before it. Office programs draw words in parts, from the right, and each part starts with
// a blank below its first letter.
bool SpanBuilder::covers_last(std::string_view text, const Placement& next) const {
  const Point jump = next.pen - last_.pen;
  const double along = dot(next.direction, jump) / next.em;
  const bool starts_there = support::meet(along) || (along < 0 && along > -0.15);
  const double beyond_start = dot(next.direction, next.visible_end() - last_.pen) / next.em;
  return starts_there && std::abs(cross(next.direction, jump)) < 0.1 * next.em &&
         beyond_start > 0.05 && (text == "/" || support::has_right_to_left_letters(text));
}

}  // namespace pdf_engine::text
