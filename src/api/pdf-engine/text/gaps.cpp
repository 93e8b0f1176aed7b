/*
 * Remembers the blanks inside a text span by pen position and by offsets into its text and glyph
 * boxes, so that a glyph drawn later can be put between the words. `add` records a gap,
 * `narrow_last` may take the latest one back, and `make_room` cuts the span in two at the first
 * gap that fits. Gaps refer to spans by index, so those behind a cut are moved to the new last
 * span.
 */
#include "api/pdf-engine/text/gaps.h"

#include <algorithm>

#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_engine::text {

using geometry::Point;

Gaps::Edge Gaps::end_of(const TextSpan& span, Point pen) {
  return {pen, span.text.size(), span.appearance ? span.appearance->char_boxes.size() : 0};
}

// Needs at least one span. A gap in another span than the latest one drops all that were kept, and
// past the limit new ones are ignored.
void Gaps::add(const std::vector<TextSpan>& spans, const Edge& start, const Edge& end) {
  constexpr size_t kMostGaps = 256;  // each is tried for every later span
  const size_t span = spans.size() - 1;
  if (!gaps_.empty() && gaps_.back().span != span) gaps_.clear();
  if (gaps_.size() == kMostGaps) return;
  gaps_.push_back({span, spans.back().font_size, start, end});
}

bool Gaps::Gap::has_room_for(const Placement& glyph) const {
  const double tolerance = 0.1 * glyph.em;
  const double rise = cross(glyph.direction, glyph.pen - start.pen);
  // Marks and indices stand off the line. Those that are lower yet belong to the next one.
  const bool is_small = glyph.size < 0.85 * font_size;
  // Around text of size 10, a glyph of size 7 may stand from 4 below the line to 7 above it.
  const double highest = is_small ? 0.7 * font_size : tolerance;
  const double lowest = is_small ? -0.4 * font_size : -tolerance;
  return rise > lowest && rise < highest &&
         dot(glyph.direction, glyph.pen - start.pen) > -tolerance &&
         dot(glyph.direction, end.pen - glyph.end()) + glyph.padding > -tolerance;
}

bool Gaps::make_room(const Placement& glyph, std::vector<TextSpan>& spans) {
  constexpr uint64_t kWorkPerGap = 4;
  support::spend_work(kWorkPerGap * gaps_.size());
  const auto found =
      std::ranges::find_if(gaps_, [&](const Gap& gap) { return gap.has_room_for(glyph); });
  if (found == gaps_.end()) return false;
  // Copied because the erasure ends the iterator's validity. Each gap takes one glyph.
  Gap gap = *found;
  gaps_.erase(found);

  // A number among several blanks, as in "page 1 of 3", keeps one on either side that it does not
  // touch. It can be closer to the words there than words are to each other.
  const bool is_in_line =
      std::abs(cross(glyph.direction, glyph.pen - gap.start.pen)) < 0.1 * glyph.em;
  // With blanks at bytes 4 and 5 and room on both sides, both edges become 5, and each part keeps
  // one blank.
  if (is_in_line && gap.end.text - gap.start.text > 1) {
    const double least = support::kLeastWordGap * glyph.em;
    const bool is_after_blank = dot(glyph.direction, glyph.pen - gap.start.pen) > least;
    const bool is_before_blank = dot(glyph.direction, gap.end.pen - glyph.visible_end()) > least;
    gap.start.text += static_cast<size_t>(is_after_blank);
    gap.end.text -= static_cast<size_t>(is_before_blank);
  }
  for (Gap& other : gaps_) {
    if (other.span != gap.span || other.start.text < gap.start.text) continue;
    // The index that the right part gets below, as long as nothing else is pushed before it.
    other.span = spans.size();
    for (Edge* edge : {&other.start, &other.end}) {
      edge->text -= gap.end.text;
      edge->glyphs -= gap.end.glyphs;
    }
  }

  TextSpan& left = spans[gap.span];
  support::spend_memory(4 * sizeof(TextSpan) + 3 * left.text.size());
  TextSpan right = left;
  const Point start{left.x, left.y};
  left.text.resize(gap.start.text);
  left.width = dot(glyph.direction, gap.start.pen - start);
  right.covers_blank = false;
  right.text.erase(0, gap.end.text);
  // Of a width of 100 with a gap from 40 to 60, both parts keep 40.
  right.width -= dot(glyph.direction, gap.end.pen - start);
  right.x = gap.end.pen.x;
  right.y = gap.end.pen.y;
  // Holds the old appearance, whose boxes are still read after `left` gets its own.
  if (const auto whole = left.appearance) {
    const auto part = [&](auto first, auto last) {
      support::spend_memory(sizeof(SpanAppearance) + (last - first) * sizeof(geometry::Rect));
      auto appearance = std::make_shared<SpanAppearance>(*whole);
      appearance->char_boxes = {first, last};  // without the room for all of them
      return appearance;
    };
    const std::span boxes = whole->char_boxes;
    left.appearance = part(boxes.begin(), boxes.begin() + gap.start.glyphs);
    const auto moved = part(boxes.begin() + gap.end.glyphs, boxes.end());
    moved->transform =
        geometry::Affine::translate(right.x - left.x, right.y - left.y) * whole->transform;
    right.appearance = moved;
  }
  // Comes after the last use of `left`, since growth may move the spans.
  spans.push_back(std::move(right));
  return true;
}

void Gaps::narrow_last(const Placement& letter, std::vector<TextSpan>& spans) {
  std::string& text = spans.back().text;
  if (gaps_.empty() || gaps_.back().span + 1 != spans.size() ||
      gaps_.back().end.text != text.size()) {
    return;
  }
  Gap& gap = gaps_.back();
  gap.end.pen = letter.pen;
  const double visible_gap = dot(letter.direction, gap.end.pen - gap.start.pen) / letter.em;
  if (support::is_word_gap(visible_gap, "", "")) return;
  // The blank is taken to be a single byte.
  text.pop_back();
  gaps_.pop_back();
}

}  // namespace pdf_engine::text
