#include "api/pdf-engine/text/gaps.h"

#include <algorithm>

#include "base/support/words.h"
#include "base/support/work.h"

namespace pdf_engine::text {

using geometry::Point;

void Gaps::add(const std::vector<TextSpan>& spans, Point start, Point end) {
  constexpr size_t kMostGaps = 256;  // each is tried for every later span
  const size_t span = spans.size() - 1;
  if (!gaps_.empty() && gaps_.back().span != span) gaps_.clear();
  if (gaps_.size() == kMostGaps) return;
  const TextSpan& last = spans.back();
  gaps_.push_back({.span = span,
                   .text_before = last.text.size(),
                   .glyphs_before = last.appearance ? last.appearance->char_boxes.size() : 0,
                   .start = start,
                   .end = end});
}

bool Gaps::make_room(const Placement& glyph, std::vector<TextSpan>& spans) {
  constexpr uint64_t kWorkPerGap = 4;
  support::spend_work(kWorkPerGap * gaps_.size());
  const auto found = std::ranges::find_if(gaps_, [&](const Gap& gap) {
    const double tolerance = 0.1 * glyph.em;
    return std::abs(cross(glyph.direction, glyph.pen - gap.start)) < tolerance &&
           dot(glyph.direction, glyph.pen - gap.start) > -tolerance &&
           dot(glyph.direction, gap.end - glyph.end()) + glyph.padding > -tolerance;
  });
  if (found == gaps_.end()) return false;
  const Gap gap = *found;
  gaps_.erase(found);
  for (Gap& other : gaps_) {
    if (other.span != gap.span || other.text_before < gap.text_before) continue;
    other.span = spans.size();
    other.text_before -= gap.text_before + 1;
    other.glyphs_before -= gap.glyphs_before;
  }

  TextSpan& left = spans[gap.span];
  support::spend_memory(4 * sizeof(TextSpan) + 3 * left.text.size());
  TextSpan right = left;
  const Point start{left.x, left.y};
  left.text.resize(gap.text_before);
  left.width = dot(glyph.direction, gap.start - start);
  right.text.erase(0, gap.text_before + 1);
  right.width -= dot(glyph.direction, gap.end - start);
  right.x = gap.end.x;
  right.y = gap.end.y;
  if (const auto whole = left.appearance) {
    const auto part = [&](auto first, auto last) {
      support::spend_memory(sizeof(SpanAppearance) + (last - first) * sizeof(geometry::Rect));
      auto appearance = std::make_shared<SpanAppearance>(*whole);
      appearance->char_boxes.assign(first, last);
      return appearance;
    };
    const auto middle = whole->char_boxes.begin() + static_cast<ptrdiff_t>(gap.glyphs_before);
    left.appearance = part(whole->char_boxes.begin(), middle);
    const auto moved = part(middle, whole->char_boxes.end());
    moved->transform =
        geometry::Affine::translate(right.x - left.x, right.y - left.y) * whole->transform;
    right.appearance = moved;
  }
  spans.push_back(std::move(right));
  return true;
}

void Gaps::narrow_last(const Placement& letter, std::vector<TextSpan>& spans) {
  std::string& text = spans.back().text;
  if (gaps_.empty() || gaps_.back().span + 1 != spans.size() ||
      gaps_.back().text_before + 1 != text.size()) {
    return;
  }
  Gap& gap = gaps_.back();
  gap.end = letter.pen;
  const double visible_gap = dot(letter.direction, gap.end - gap.start) / letter.em;
  if (support::is_word_gap(visible_gap, "", "")) return;
  text.pop_back();
  gaps_.pop_back();
}

}  // namespace pdf_engine::text
