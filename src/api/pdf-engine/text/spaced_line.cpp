#include "api/pdf-engine/text/spaced_line.h"

#include <cmath>
#include <optional>
#include <span>

#include "api/pdf-engine/text/span_builder.h"
#include "base/support/words.h"

namespace pdf_engine::text {

using geometry::Point;

void SpacedLine::join_letters(std::vector<TextSpan>& spans, Gaps& gaps) const {
  constexpr char kNothing = '\0';  // which no text has
  const double letter_spacing = spacing_.letter_spacing(drawn_text(spans));
  if (letter_spacing == 0) return;

  const char joint = detail_ == Detail::Seams ? kSeam : kNothing;
  for (const Blank& blank : blanks_) {
    if (is_there(blank, spans) && !blank.gap.parts_words(letter_spacing)) {
      spans[blank.span].text[blank.place] = joint;
    }
  }
  for (const auto& [gap, span] : ends_) {
    if (!gap.parts_words(letter_spacing)) spans[span].width += gap.width;
  }
  if (joint == kSeam) return;
  for (TextSpan& span : std::span(spans).subspan(first_span_)) std::erase(span.text, kNothing);
  gaps.clear();
}

// Later marks and glyphs may have moved it.
bool SpacedLine::is_there(const Blank& blank, const std::vector<TextSpan>& spans) {
  const std::string& text = spans[blank.span].text;
  return blank.place < text.size() && (text[blank.place] == ' ' || text[blank.place] == kSeam);
}

std::string SpacedLine::drawn_text(const std::vector<TextSpan>& spans) const {
  std::string line;
  auto blank = blanks_.begin();
  for (size_t i = first_span_; i < spans.size(); ++i) {
    std::string_view rest = spans[i].text;
    for (; blank != blanks_.end() && blank->span == i; ++blank) {
      if (!is_there(*blank, spans)) continue;
      const size_t start = spans[i].text.size() - rest.size();
      line += rest.substr(0, blank->place - start);
      rest.remove_prefix(blank->place + 1 - start);
    }
    line += rest;
  }
  return line;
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

SpacedLine::Gap SpanBuilder::note_gap(std::string_view text, const Placement& next) {
  const SpacedLine::Gap gap{dot(next.direction, next.pen - last_.visible_end()), next.em};
  const std::string_view before = spans_.back().text;
  // A text with a character spacing of its own may have taken the place of a narrower one.
  const bool tells_nothing =
      (last_spacing_ != 0 || is_placed_) && support::has_space_between(before, text);
  if (!tells_nothing) {
    line_.spacing().add({before, last_.advance - last_.padding}, gap,
                        {text, next.advance - next.padding});
  }
  return gap;
}

void SpanBuilder::continue_line(std::string_view text, const Placement& next, bool follows_last) {
  if (!follows_last) return line_.end(spans_, gaps_);
  const SpacedLine::Gap gap = note_gap(text, next);
  // Some producers draw the blanks of a line first, far from each other.
  if (text == " ") return;
  const std::string_view before = spans_.back().text;
  if (support::is_word_gap(gap.in_em(), before, text) &&
      !support::has_space_between(before, text) && !is_placed_) {
    line_.add_end_of_span(gap, spans_, last_spacing_ != 0);
  }
}

}  // namespace pdf_engine::text
