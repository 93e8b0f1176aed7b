#include "api/pdf-engine/text/marks.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "api/pdf-engine/text/span_builder.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_engine::text {

using geometry::Point;
using pdf_interpret::font::Glyph;

namespace {

bool ends_in_syllable(std::string_view text) {
  if (text.empty() || support::is_visible_ascii(text.back())) return false;
  const char32_t c = support::pop_last_code_point(text);
  return c >= 0x900 && c < 0x1D00;
}

// Apart from the shapes of vowel signs, which Unicode counts among the letters.
bool is_letter_from_right(std::string_view text) {
  if (text.empty()) return false;
  const char32_t c = support::pop_code_point(text);
  const bool is_vowel_sign =
      (c >= 0xFC5E && c <= 0xFC63) || (c >= 0xFCF2 && c <= 0xFCF4) || (c >= 0xFE70 && c <= 0xFE7F);
  return text.empty() && support::is_right_to_left(c) && support::is_alphabetic(c) &&
         !is_vowel_sign;
}

}  // namespace

bool is_point(std::string_view text) {
  return !text.empty() && support::is_point(support::pop_code_point(text));
}

bool EarlyMark::is(const Glyph& glyph) {
  if (glyph.advance() == 0.0F) return true;
  // Some fonts have one glyph for two marks, whose text begins with a blank.
  const std::string text = glyph.as_unicode().value_or("");
  const std::string start = support::to_plain_letters(support::first_code_points(text, 2));
  return is_point(support::trim(start));
}

Placement EarlyMark::place(Placement letter, const Placement& last) const {
  const Point up{-letter.direction.y, letter.direction.x};
  const double mark_rise = dot(up, placed.pen - last.pen);
  const double rise = dot(up, letter.pen - last.pen);
  if (std::abs(rise) < letter.size && std::abs(mark_rise) < std::abs(rise)) {
    letter.pen = letter.pen + up * (mark_rise - rise);
  }
  return letter;
}

bool Dots::are(const Glyph& glyph, std::string_view text) {
  return glyph.advance() == 0.0F && is_letter_from_right(text);
}

bool Dots::lie_over(const Placement& letter) const {
  const Point jump = placed.pen - letter.pen;
  const double along = dot(letter.direction, jump);
  // Where letters are drawn from the right, one whose width is missing starts where the next ends.
  const double end = letter.advance - letter.padding - 0.02 * letter.em;
  return along >= 0 && along < end && std::abs(cross(letter.direction, jump)) <= 0.75 * letter.size;
}

void SpanBuilder::offer_dots(const Glyph& glyph, std::string& text, const Placement& placed) {
  constexpr size_t kMostDots = 4;
  const bool are_dots = Dots::are(glyph, text);
  if (are_dots && dots_.size() < kMostDots) return;
  end_dots(!are_dots && is_letter_from_right(text) ? &text : nullptr, placed);
}

void SpanBuilder::end_dots(std::string* letter, const Placement& placed) {
  if (dots_.empty()) return;
  // What moved the pen since the last of them.
  const float adjustment = std::exchange(pending_adjustment_, 0.0F);
  const bool is_placed = std::exchange(is_placed_, false);
  const auto are_letters = [&](const Dots& dots) { return !letter || !dots.lie_over(placed); };
  for (Dots& dots : dots_) {
    pending_adjustment_ += dots.adjustment;
    is_placed_ |= dots.is_placed;
    if (!are_letters(dots)) continue;
    spacing_ = dots.spacing;
    add_text(dots.text, dots.placed, {dots.font, dots.paint, dots.mode, dots.to_page});
  }
  pending_adjustment_ += adjustment;
  is_placed_ |= is_placed;
  std::erase_if(dots_, are_letters);
  if (dots_.empty()) return;
  const auto [left, right] = std::ranges::minmax_element(
      dots_, {}, [&](const Dots& dots) { return dot(placed.direction, dots.placed.pen); });
  // The ligature has the text of its first letter, unless that of the second tells otherwise.
  if (*letter == left->text) *letter = right->text;
  *letter += left->text;
  dots_.clear();
}

// Letters are drawn from the right if each ends about where the one before starts, and from the
// left if it is the other way round. Whole words and other parts of a line are drawn in either
// order, too, so the first letter of one tells nothing.
void SpanBuilder::note_direction(std::string_view text, const Placement& placed) {
  const auto last = std::exchange(last_letter_, placed.pen);
  if (!last || std::abs(cross(placed.direction, placed.pen - *last)) > 0.1 * placed.size) return;
  const double step = dot(placed.direction, placed.pen - *last);
  const Placement& left = step > 0 ? last_ : placed;
  const double width = left.advance - left.padding;
  if (std::abs(step) <= 0.5 * width || std::abs(step) >= width + 0.2 * placed.em) return;
  // Numbers are drawn from the left in any case.
  is_drawn_from_right_ =
      step < 0 || (is_drawn_from_right_ && !support::has_right_to_left_letters(text));
}

// Read from left to right, points stand before their letter. They are drawn so too, unless the
// letters are drawn one by one from the right.
void SpanBuilder::add_points(const std::string& points, const Glyph& glyph,
                             const Placement& placed) {
  // Another font may have another point for the same code.
  std::string_view rest = points;
  const DrawnGlyph point{support::pop_code_point(rest), placed.pen};
  const DrawnGlyph last = std::exchange(last_drawn_point_, point);
  // An /ActualText counts as it is.
  if (actual_texts_ == 0 && point.is_copy_of(last, placed.size)) return;
  has_misnamed_points_ = has_misnamed_points_ || glyph.is_misnamed();

  support::spend_memory(3 * points.size());
  if (is_drawn_from_right_ && last_letter_) {
    number_.end(spans_, gaps_);
    // A file may put any number of them on one letter.
    support::spend_work(spans_.back().text.size() / 16);
    spans_.back().text.insert(0, points);
    gaps_.clear();
    blank_start_.reset();
    withheld_blank_.reset();
  } else {
    points_ += points;
  }
}

// Makes one letter of an accent and a letter that are drawn over each other.
bool SpanBuilder::join_accent(std::string_view text, const Placement& placed) {
  if (!lies_over_last(placed)) return false;
  TextSpan& span = spans_.back();
  std::string_view before = span.text;
  support::pop_last_code_point(before);
  const std::string_view last = std::string_view(span.text).substr(before.size());
  const auto letter = support::accented_letter(last, text);
  if (!letter) return false;

  const bool follows_accent = support::is_accent(last);
  span.text.resize(before.size());
  if (follows_accent && before.empty()) {
    span.x = placed.pen.x;
    span.y = placed.pen.y;
  } else if (follows_accent) {
    gaps_.narrow_last(placed, spans_);
    if (withheld_blank_ >= span.text.size()) withheld_blank_.reset();
  }
  span.text += *letter;
  span.width = std::max(span.width, dot(placed.direction, placed.end() - Point{span.x, span.y}));
  return true;
}

bool SpanBuilder::lies_over_last(const Placement& placed) const {
  const Point jump = placed.pen - last_.end();
  return std::abs(cross(placed.direction, jump)) <= 0.35 * std::max(5.0, placed.size) &&
         support::lie_over_each_other(last_.advance - last_.padding,
                                      dot(placed.direction, jump) + last_.padding,
                                      placed.advance - placed.padding);
}

void Signs::attach(const Glyph& glyph, std::string_view text, const geometry::Affine& to_page,
                   const Placement& last, Placement& placed) {
  if (glyph.advance() != 0.0F || last.em == 0 || !ends_in_syllable(text)) return;
  const Point end = last.visible_end();
  const auto beyond_end = [&](Point place) {
    return dot(placed.direction, place - end) / placed.em;
  };
  const double along = beyond_end(placed.pen);
  const double across = cross(placed.direction, placed.pen - end) / placed.em;
  if (!(along > -1.2 && along < 0.5 && std::abs(across) < 0.6)) return;

  const auto [known, is_new] = ink_ends_.try_emplace(glyph.identifier());
  if (is_new) known->second = glyph.outline().control_bounds().x1;
  const double ink_end = beyond_end(to_page * Point{known->second, 0});
  overhang_ = std::max(last.is_sign ? overhang_ : 0, ink_end) - std::max(along, 0.0);
  // It starts a little before the end, as no width at all would stand for an unknown one.
  const double least_width = 0.001 * placed.em;
  placed.pen = end - placed.direction * least_width;
  placed.advance = least_width + std::max(along, 0.0) * placed.em;
  placed.padding = 0;
  placed.is_sign = true;
}

}  // namespace pdf_engine::text
