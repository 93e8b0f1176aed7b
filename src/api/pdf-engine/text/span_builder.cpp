#include "api/pdf-engine/text/span_builder.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>

#include "base/support/reading_order.h"
#include "base/support/syllables.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"
#include "draw/pdf-interpret/font/glyph.h"

namespace pdf_engine::text {

using geometry::Affine;
using geometry::Point;
using namespace pdf_interpret;

namespace {

void describe_font(const font::Font& font, SpanAppearance& appearance) {
  const font::FontStyle& style = font.style();
  if (!style.postscript_name.empty()) appearance.font_name = style.postscript_name;
  appearance.is_bold = style.is_bold;
  appearance.is_italic = style.is_italic;

  const auto data = font.font_data();
  appearance.metrics = data ? data->metrics : font.font_metrics();
  if (!data) return;
  if (data->weight) appearance.font_weight = std::clamp<uint32_t>(*data->weight, 1, 1000);
  appearance.is_bold |= data->weight >= 700U;
  appearance.is_italic |= data->is_italic;
  appearance.is_serif = data->is_serif;
  appearance.is_monospace = data->is_monospace;
}

// Whether a glyph says and shows nothing. macOS leaves one where it draws the number of the page
// later. Font::code_of in pdf-manip/fonts knows them too.
bool is_placeholder(std::string_view text, const font::Glyph& glyph) {
  return text == "\uFFFD" && glyph.advance() == 0 && !glyph.is_drawn();
}

// Search takes a soft hyphen that is drawn for a plain one. So do editing and redaction, by
// Font::code_of in pdf-manip/fonts, but there the font's /Widths must list its code.
bool is_seen_hyphen(std::string_view text, const font::Glyph& glyph) {
  return text == "\u00AD" && glyph.advance() > 0 && glyph.is_drawn();
}

// Tells at once that no letter of the text is written from right to left.
bool may_be_from_right(const std::string& text) { return static_cast<uint8_t>(text[0]) >= 0xD6; }

// Whether text that is drawn from the right is read so too. Such a letter then begins its span,
// maybe with points before it.
bool is_word_from_right(std::string_view span) {
  constexpr size_t kLongestStart = 32;
  return support::has_right_to_left_letters(span.substr(0, kLongestStart));
}

// Whether the text is one character that is no letter, mark or digit.
bool is_sign(std::string_view text) {
  if (text.empty()) return true;
  const char32_t c = support::pop_code_point(text);
  return text.empty() && !support::is_alphanumeric(c) && !support::is_mark(c);
}

// Whether the text is a zero-width space, a direction mark or the like. Some producers draw the
// blank between two words as one, with the width of a space.
bool is_unseen(std::string_view text) {
  return support::is_invisible(text) && support::is_invisible(support::to_plain_letters(text));
}

RenderMode render_mode(const GlyphDrawMode& mode) {
  if (std::holds_alternative<FillGlyph>(mode)) return RenderMode::Fill;
  return std::holds_alternative<StrokeProps>(mode) ? RenderMode::Stroke : RenderMode::Invisible;
}

}  // namespace

std::vector<TextSpan> SpanBuilder::finish() && {
  end_dots();
  number_.end(spans_, gaps_);
  line_.end(spans_, gaps_);
  if (!spans_.empty()) spans_.back().text += points_;
  if (has_misnamed_points_) {
    for (TextSpan& span : spans_) span.text = support::with_hamzas_once(span.text);
  }
  if (has_signs_apart_) {
    for (TextSpan& span : spans_) {
      const std::string drawn = std::exchange(span.text, "");
      for (std::string_view rest = drawn; !rest.empty();) span.text += support::pop_syllable(rest);
    }
  }
  return std::move(spans_);
}

void SpanBuilder::add(const font::Glyph& glyph, const Affine& transform,
                      const Affine& glyph_transform, const Paint& paint,
                      const GlyphDrawMode& mode) {
  const Affine to_page = transform * glyph_transform;
  Placement placed(glyph, to_page);
  if (is_outside(placed)) return;
  const DrawnGlyph drawn{glyph.char_code(), placed.pen};
  // The mark that was drawn before it is a copy, too.
  if (drawn.is_copy_of(last_drawn_, placed.size)) return early_mark_.reset();
  auto text = actual_texts_ > 0 ? take_actual_text(glyph, to_page, paint, mode, placed)
                                : glyph.as_unicode();
  if (!text) return widen_last(glyph, placed);
  support::replace_control_characters(*text);
  // So some fonts name their blank. An /ActualText means what it says.
  if (*text == "\t" && actual_texts_ == 0) text = " ";
  if (!dots_.empty()) offer_dots(glyph, *text, placed);
  if (!text->empty() && static_cast<uint8_t>(text->front()) >= 0x80) {
    if (is_placeholder(*text, glyph)) return;
    if (is_point(*text)) return add_points(*text, glyph, placed);
    if (actual_texts_ == 0 && Dots::are(glyph, *text)) {
      last_drawn_ = drawn;
      return dots_.push_back({{placed, to_page, glyph.shared_font(), paint, render_mode(mode)},
                              *text,
                              glyph.letter_spacing(),
                              std::exchange(pending_adjustment_, 0.0F),
                              std::exchange(is_placed_, false)});
    }
    if (is_unseen(*text)) {
      // What it covers is a gap like any other. No width at all would stand for an unknown one.
      placed.advance = 0.001 * placed.em;
      placed.padding = 0;
    }
    signs_.attach(glyph, *text, to_page, last_, placed);
    if (detail_ == Detail::Seams && is_seen_hyphen(*text, glyph)) text = "-";
  }
  if (*text == " " && is_idle_blank(placed)) return;

  spacing_ = glyph.letter_spacing();
  add_text(*text, placed, {glyph.shared_font(), paint, render_mode(mode), to_page});
  if (appearance_) appearance_->advance_estimated |= !glyph.advance();
  if (may_be_from_right(*text) && actual_texts_ == 0 && glyph.is_drawn_apart()) {
    std::string& span = spans_.back().text;
    span.insert(span.size() - text->size(), 1, support::kDrawnApart);
    has_signs_apart_ = true;
  }
  last_drawn_ = drawn;
}

// Has the last glyph take the room of a filler that follows it.
void SpanBuilder::widen_last(const font::Glyph& filler, const Placement& placed) {
  if (actual_texts_ > 0 || !filler.is_filler() || !follows_last(placed)) return;
  last_.advance += placed.advance - placed.padding + filler.letter_spacing() * placed.em;
}

void SpanBuilder::add_text(std::string& text, Placement& placed, const Style& style) {
  const bool may_cover_blank = pending_adjustment_ > 0 || end_below_blank_ || begins_with_blank_;
  if (may_cover_blank && text != " ") drop_idle_blank(text, placed);
  if (detail_ == Detail::Seams) note_seam(text, placed);
  if (!points_.empty()) text.insert(0, std::exchange(points_, ""));
  // The letters of a ligature, like those of a line, are noted from left to right.
  if (text.size() > 2 && support::has_right_to_left_letters(text)) {
    text = support::logical_to_visual(text, false);
  }

  if (is_ideograph(text) && !follows_last(placed)) {
    placed = ideographs_.add(placed, last_, spans_);
  } else {
    ideographs_.clear();
  }

  // The text is copied a few times on its way to the caller.
  work_.add(support::kWorkPerByteHeld *
            (3 * text.size() + (appearance_ ? sizeof(geometry::Rect) : 0)));
  const bool same_font = keeps_font(style.font);
  const bool same_color = keeps_color(style.paint);
  const bool is_joined = actual_texts_ == 0 && !spans_.empty() &&
                         support::may_have_accent(spans_.back().text, text) &&
                         join_accent(text, placed);
  if (!is_joined && !(same_font && same_color && extend_span(text, placed))) {
    start_span(text, placed);
    if (detail_ == Detail::Appearance) start_appearance(style);
  }
  if (appearance_) appearance_->char_boxes.push_back(placed.box());
  if (may_be_from_right(text)) {
    note_direction(text, placed);
  } else if (!text.empty()) {
    last_letter_.reset();
  }
  // What follows an accent goes on from its letter.
  if (!is_joined || !support::is_accent(text)) last_ = placed;
  last_spacing_ = spacing_;
  pending_adjustment_ = 0;
  is_placed_ = false;
}

void SpanBuilder::start_actual_text(const std::string& text) {
  end_dots();
  if (blank_actual_texts_.start(text) || actual_texts_++ > 0) return;
  support::spend_memory(text.size());
  actual_text_ = text;
  is_from_right_ = support::has_right_to_left_letters(text);
  has_no_actual_text_ = text.empty();
}

void SpanBuilder::end_actual_text() {
  if (blank_actual_texts_.end()) return;
  if (actual_texts_ == 1 && early_mark_) {
    // No letter follows the mark.
    EarlyMark mark = *std::exchange(early_mark_, std::nullopt);
    support::replace_control_characters(actual_text_);
    add_text(actual_text_, mark.placed, {mark.font, mark.paint, mark.mode, mark.to_page});
    actual_text_.clear();
    last_drawn_ = {mark.code, mark.placed.pen};
  }
  --actual_texts_;
}

// The first glyph takes all the text that stands for several, but for a mark on the next one.
// Returns nothing if the glyph is to be left out.
std::optional<std::string> SpanBuilder::take_actual_text(const font::Glyph& glyph,
                                                         const Affine& to_page, const Paint& paint,
                                                         const GlyphDrawMode& mode,
                                                         Placement& placed) {
  blank_actual_texts_.add(glyph, mode);
  if (is_from_right_ && !actual_text_.empty() && EarlyMark::is(glyph)) {
    if (!early_mark_) {
      early_mark_ = {{placed, to_page, glyph.shared_font(), paint, render_mode(mode)},
                     glyph.char_code()};
    }
    return std::nullopt;
  }
  if (early_mark_) {
    placed = early_mark_->place(placed, last_);
    early_mark_.reset();
  }
  if (actual_text_.empty()) {
    // Where several marks share a text without a letter, it waits for one.
    const bool are_marks = !points_.empty() && !is_from_right_;
    if (are_marks || leaves_no_trace(placed)) return std::nullopt;
    signs_.attach(glyph, spans_.back().text, to_page, last_, placed);
  }
  return std::exchange(actual_text_, "");
}

bool SpanBuilder::is_outside(const Placement& placed) const {
  const auto [x, y] = placed.pen;
  if (x >= page_.x0 && x <= page_.x1 && y >= page_.y0 && y <= page_.y1) return false;
  const geometry::Rect box = placed.box();
  return box.x1 < page_.x0 || box.x0 > page_.x1 || box.y1 < page_.y0 || box.y0 > page_.y1;
}

// Text that is printed again to look bold has an empty /ActualText. The copy of one letter can lie
// where the last one ends, if they are drawn from the right.
bool SpanBuilder::leaves_no_trace(const Placement& without_text) const {
  if (!follows_last(without_text)) return true;
  if (!has_no_actual_text_ || !is_drawn_from_right_) return false;
  // The signs and blanks after a word are spans of their own there.
  constexpr size_t kMostSigns = 4;
  const std::span last(spans_.end() - std::min(spans_.size(), kMostSigns + 1), spans_.end());
  const auto word = std::ranges::find_if_not(
      last | std::views::reverse, [](const TextSpan& span) { return is_sign(span.text); });
  return word != last.rend() && is_word_from_right(word->text);
}

bool SpanBuilder::keeps_font(const std::shared_ptr<const font::Font>& font) {
  if (font_ == font) return true;
  const auto old = std::exchange(font_, font);
  return old && old->style() == font_->style();
}

bool SpanBuilder::keeps_color(const Paint& paint) {
  const auto* color = std::get_if<Color>(&paint);
  return (color != nullptr && color_ == *color) || looks_like_last(color);
}

bool SpanBuilder::looks_like_last(const Color* color) {
  color_ = color != nullptr ? std::optional(*color) : std::nullopt;
  const auto old = std::exchange(rgba_, color_ ? std::optional(color_->to_rgba8()) : std::nullopt);
  return old == rgba_;
}

bool SpanBuilder::follows_last(const Placement& placed, double widest_gap) const {
  const Point jump = placed.pen - last_.end();
  const double gap = dot(placed.direction, jump);
  return !spans_.empty() && gap >= -0.25 * placed.em && gap < widest_gap * placed.em &&
         std::abs(cross(placed.direction, jump)) <= 0.35 * std::max(5.0, placed.size);
}

bool SpanBuilder::extend_span(std::string_view text, const Placement& placed) {
  if (!follows_last(placed)) return false;
  TextSpan& span = spans_.back();
  if (placed.quarter_turns() != span.quarter_turns) return false;
  if (placed.size > span.height && follows_index_and_exponent(placed)) {
    span.height = placed.size;  // which keeps it in this line
    return false;
  }

  const double gap = dot(placed.direction, placed.pen - last_.end());
  const double visible_gap = (gap + last_.padding) / placed.em;
  // Most letters just go on where the last one ended.
  const bool is_beside =
      visible_gap < support::kLeastWordGap || (last_.is_sign && signs_.reach(visible_gap));
  if (is_beside && !withheld_blank_ && !number_.is_open()) {
    is_apart_ = support::has_space_between(span.text, text);
    if (is_apart_ || visible_gap >= support::kLeastWordGap) note_gap(text, placed);
    if (is_apart_) note_drawn_blank(text, placed);
  } else if (jumps_over_letters(visible_gap, text, placed) ||
             !part_words(visible_gap, text, placed)) {
    return false;
  }
  span.text += text;
  span.width = std::max(span.width, dot(placed.direction, placed.end() - Point{span.x, span.y}));
  span.height = std::max(span.height, placed.size);
  return true;
}

// Whether a drawn blank stands apart from what is on its other side, and letters lie between. Where
// they are drawn from the right, these may be the first ones of a word, and yet to come.
bool SpanBuilder::jumps_over_letters(double visible_gap, std::string_view text,
                                     const Placement& placed) const {
  if (visible_gap < support::kLeastWordGap) return false;
  if (text == " " && runs_over_text(placed)) return true;
  const std::string_view before = spans_.back().text;
  return is_drawn_from_right_ && support::has_space_between(before, text) &&
         (is_word_from_right(before) || support::has_right_to_left_letters(text));
}

// Whether the last two spans are an index and the exponent above it, in either order, and the glyph
// stands on the line beside them. Within the last span, it could be read before the other one.
bool SpanBuilder::follows_index_and_exponent(const Placement& placed) const {
  const double largest = 0.85 * placed.size;
  if (spans_.size() < 2 || last_.size >= largest) return false;
  const TextSpan& last = spans_.back();
  const TextSpan& other = spans_[spans_.size() - 2];
  const Point other_pen{other.x, other.y};
  const Point jump = Point{last.x, last.y} - other_pen;
  const auto rise = [&](Point pen) {
    return cross(placed.direction, pen - placed.pen) / placed.size;
  };
  // The lower half of a fraction is lower than an index, and a word above the line is higher than
  // an exponent.
  const double last_rise = rise(last_.pen);
  return other.font_size < largest && std::abs(last_rise) >= 0.2 && last_rise >= -0.32 &&
         rise(other_pen) <= 0.8 && std::abs(dot(placed.direction, jump)) < 0.25 * placed.size &&
         std::abs(cross(placed.direction, jump)) < placed.size &&
         !support::trim(other.text).empty();
}

// Adds the blank that the gap before the text stands for, if it does. Fails if other text stands
// in the gap.
bool SpanBuilder::part_words(double visible_gap, std::string_view text, const Placement& placed) {
  TextSpan& span = spans_.back();
  const bool is_within_actual_text = actual_texts_ > 0 && text.empty();
  const bool has_space = support::has_space_between(span.text, text);
  const SpacedLine::Gap gap = note_gap(text, placed);
  const bool is_apart =
      !is_within_actual_text &&
      support::is_word_gap(visible_gap, span.text, text, {last_spacing_, pending_adjustment_ < 0});
  const bool was_apart = std::exchange(is_apart_, is_apart || has_space);
  const bool may_be_in_number =
      is_apart && support::is_number_spacing(visible_gap, last_spacing_, span.text, text);
  if (may_be_in_number && number_.goes_on(span) && !runs_over_text(placed)) {
    withheld_blank_ = span.text.size();
    return true;
  }
  const auto withheld_blank = std::exchange(withheld_blank_, std::nullopt);
  if (withheld_blank && !is_apart_) {
    const bool has_seam = span.text[*withheld_blank] == kSeam;
    span.text.replace(*withheld_blank, has_seam ? 1 : 0, " ");
  }
  number_.end(spans_, gaps_, is_apart_);
  if (has_space) note_drawn_blank(text, placed);
  if (!is_apart || has_space) return true;
  if (was_apart && support::is_letter_spacing(visible_gap, last_spacing_, span.text, text)) {
    withheld_blank_ = span.text.size();
    return true;
  }
  if (runs_over_text(placed)) return false;
  const Gaps::Edge word_end = Gaps::end_of(span, last_.visible_end());
  // Letters that are placed one by one may make a word, which a search is to find.
  const bool may_be_nothing = detail_ == Detail::Seams && was_apart;
  if (was_apart && may_be_in_number && number_.start(span, word_end, placed.pen)) return true;
  if (may_be_nothing) withheld_blank_ = word_end.text;
  span.text += may_be_nothing ? kSeam : ' ';
  line_.add_blank(is_placed_ ? SpacedLine::Gap{INFINITY} : gap, spans_, last_spacing_ != 0);
  if (!text.empty()) gaps_.add(spans_, word_end, Gaps::end_of(span, placed.pen));
  return true;
}

// Blanks that are drawn may yet be for other text, if they are wide enough.
void SpanBuilder::note_drawn_blank(std::string_view text, const Placement& placed) {
  constexpr double kWidestBlank = 0.45;  // in em
  if (text == " ") {
    if (!blank_start_) blank_start_ = Gaps::end_of(spans_.back(), last_.visible_end());
    return;
  }
  const auto start = std::exchange(blank_start_, std::nullopt);
  if (start && !text.empty() &&
      dot(placed.direction, placed.pen - start->pen) > kWidestBlank * placed.em) {
    gaps_.add(spans_, *start, Gaps::end_of(spans_.back(), placed.pen));
  }
}

// Adds the blank before text in another style where only the tight spacing of the line tells it.
// Any other is found when spans are joined.
void SpanBuilder::end_tight_word(std::string_view text, const Placement& placed) {
  if (last_spacing_ >= 0 || !follows_last(placed)) return;
  std::string& before = spans_.back().text;
  const double gap = dot(placed.direction, placed.pen - last_.visible_end()) / placed.em;
  const support::PenMove move{last_spacing_, pending_adjustment_ < 0};
  if (support::is_word_gap(gap, before, text, move) && !support::is_word_gap(gap, before, text) &&
      !support::has_space_between(before, text)) {
    before += ' ';
  }
}

// Whether other text stands between the last glyph and this one. Some producers draw the letters
// of a formula first, and then its brackets.
bool SpanBuilder::runs_over_text(const Placement& placed) const {
  if (!is_drawn_late_) return false;
  constexpr size_t kMostSpans = 256;
  constexpr uint64_t kWorkPerSpan = 4;
  const std::span last(spans_.end() - std::min(spans_.size(), kMostSpans), spans_.end());
  support::spend_work(kWorkPerSpan * last.size());
  const Point start = last_.visible_end();
  return std::ranges::any_of(last, [&](const TextSpan& span) {
    const Point jump = Point{span.x, span.y} - start;
    const double tolerance = 0.1 * placed.em;
    const double along = dot(placed.direction, jump);
    return std::abs(cross(placed.direction, jump)) < tolerance && along > -tolerance &&
           along < dot(placed.direction, placed.pen - start);
  });
}

void SpanBuilder::note_seam(std::string_view text, const Placement& placed) {
  if (spans_.empty() || !spans_.back().text.ends_with(' ')) return;
  std::string& before = spans_.back().text;
  const double gap = (placed.pen - last_.pen).length() / placed.em;
  if (support::meet(gap, support::trim_end(before), text)) before.back() = kSeam;
}

void SpanBuilder::start_span(std::string_view text, const Placement& placed) {
  number_.end(spans_, gaps_);
  continue_line(text, placed, follows_last(placed, support::LineSpacing::kWidestGap));
  if (!support::trim(text).empty()) {
    end_tight_word(text, placed);
    if (gaps_.make_room(placed, spans_)) ideographs_.clear();
  }
  const Point jump = placed.pen - last_.pen;
  const double rise = cross(placed.direction, jump) / placed.size;
  is_drawn_late_ = rise > 0.1 || (rise > -0.1 && dot(placed.direction, jump) < 0);
  is_apart_ = true;
  begins_with_blank_ = text == " ";
  blank_start_.reset();
  withheld_blank_.reset();
  // With what layout makes of it.
  support::spend_memory(4 * sizeof(TextSpan) + (appearance_ ? sizeof(SpanAppearance) : 0));
  placed.place(spans_.emplace_back(TextSpan{.text = std::string(text)}));
}

void SpanBuilder::start_appearance(const Style& style) {
  spans_.back().appearance = appearance_ = std::make_shared<SpanAppearance>();
  describe_font(*font_, *appearance_);
  if (rgba_) appearance_->color = {rgba_->r, rgba_->g, rgba_->b, rgba_->a};
  appearance_->render_mode = style.mode;
  appearance_->transform = style.to_page;
}

}  // namespace pdf_engine::text
