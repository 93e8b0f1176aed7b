#include "api/pdf-engine/text/spaced_line.h"

#include <cmath>
#include <optional>
#include <span>

#include "api/pdf-engine/text/span_builder.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_engine::text {

using geometry::Point;

void SpacedLine::join_letters(std::vector<TextSpan>& spans, Gaps& gaps) const {
  constexpr char kNothing = '\0';  // which no text has
  const char joint = detail_ == Detail::Seams ? kSeam : kNothing;
  const std::span line = std::span(spans).subspan(first_span_);
  size_t letters = 0;
  for (const TextSpan& span : line) {
    for (std::string_view rest = span.text; !rest.empty();) {
      letters += !support::is_mark(support::pop_code_point(rest));
    }
  }
  const double letter_spacing = spacing_.letter_spacing(letters - blanks_.size());
  if (letter_spacing == 0) return;

  for (const auto& [gap, span, place] : blanks_) {
    std::string& text = spans[span].text;
    // Later marks and glyphs may have moved it.
    const bool is_there = place < text.size() && (text[place] == ' ' || text[place] == kSeam);
    if (is_there && !gap.parts_words(letter_spacing)) text[place] = joint;
  }
  for (const auto& [gap, span] : ends_) {
    if (!gap.parts_words(letter_spacing)) spans[span].width += gap.width;
  }
  if (joint == kSeam) return;
  for (TextSpan& span : line) std::erase(span.text, kNothing);
  gaps.clear();
}

// The cells of tables are often placed by BT or Tm. Browsers go on with a line in another font by
// returning to its start.
void SpanBuilder::place(std::optional<Point> start) {
  const bool returns_to_start =
      start && start == text_start_ &&
      std::abs(cross(last_.direction, *start - last_.pen)) < 0.01 * last_.size;
  is_placed_ = !returns_to_start;
  if (start) text_start_ = start;
}

void SpanBuilder::note_gap_beside_blank(std::string_view text, const Placement& next) {
  const bool follows_blank = spans_.back().text.ends_with(' ');
  if (last_spacing_ != 0 || is_placed_ || follows_blank == (text == " ")) return;
  line_.spacing().add_beside_blank({dot(next.direction, next.pen - last_.visible_end()), next.em},
                                   follows_blank, spacing_);
}

void SpanBuilder::continue_line(std::string_view text, const Placement& next, bool follows_last) {
  if (!follows_last) return line_.end(spans_, gaps_);
  const SpacedLine::Gap gap{dot(next.direction, next.pen - last_.visible_end()), next.em};
  line_.spacing().add(gap, spans_.back().text, text);
  note_gap_beside_blank(text, next);
  // Some producers draw the blanks of a line first, far from each other.
  if (text == " ") return;
  const std::string_view before = spans_.back().text;
  if (support::is_word_gap(gap.in_em(), before, text) &&
      !support::has_space_between(before, text) && !is_placed_) {
    line_.add_end_of_span(gap, spans_);
  }
}

}  // namespace pdf_engine::text
