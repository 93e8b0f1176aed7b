/*
 * Tells where the glyphs of a scan lie on the page and what parts one from the next. The measure
 * is gap(), which brings the later glyph into the text space of the earlier one and gives their
 * distance in em, or nothing if they share no line. From that, separation() chooses between
 * nothing, a seam, a gap and a new line, with tests that also look at neighbouring glyphs. Some
 * methods work out a glyph's index from its address, so pass references into the scan's own
 * vector, not copies.
 */
#include "edit/pdf-manip/scan/scan.h"

#include <algorithm>
#include <cmath>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "base/support/words.h"

namespace pdf_manip::text_run {
namespace {

using geometry::Affine;
using geometry::Point;

// How far, in em, a glyph may stray from the one before it and still share its line. Raised marks,
// and letters that a logo lowers, follow at once.
constexpr double kMaxBaselineShift = 0.2;
constexpr double kMaxRiseChange = 0.6;
constexpr double kMaxRiseOfPoint = 1;
// A shift above kMaxBaselineShift is accepted up to this gap, unless a point stands beside it.
constexpr double kMaxGapBeforeRise = 0.25;
constexpr double kMaxStepBack = 1;
constexpr double kRoundingError = 1e-6;
// How far, in em, kerning may take the pen back before a blank that the next letter covers.
constexpr double kMaxKerning = 0.1;
// How many operations are looked at to tell how the pen came from one glyph to another.
constexpr uint32_t kMaxShowsBetween = 2;

// Compares the tangent of the angle with 0.1, which is about 6 degrees. Opposite directions fail
// because the dot product is negative, and a direction of length zero fails because 0 < 0 is
// false.
bool point_the_same_way(const Affine& first, const Affine& second) {
  const Point a{first.a, first.b};
  const Point b{second.a, second.b};
  return std::abs(cross(a, b)) < 0.1 * dot(a, b);
}

bool is_right_to_left(const Glyph& glyph) {
  return support::has_right_to_left_letters(glyph.code->text);
}

char32_t first_character(const Glyph& glyph) {
  std::string_view text = glyph.code->text;
  return text.empty() ? U'\0' : support::pop_code_point(text);
}

}  // namespace

// A width of zero is enough, so in a font without widths letters pass too, which separation() has
// to allow for.
bool adds_to_letter(const Glyph& glyph) {
  return glyph.code->width == 0 || support::is_mark(first_character(glyph));
}

// Spacing is not multiplied by the font size, but horizontal scaling applies to it. With a width
// of 0.5, size 10, scaling 0.5 and a character spacing of 1, the pen moves 2.5 + 0.5 = 3.
double TextState::advance(const Code& code) const {
  const double spacing = char_spacing + (code.takes_word_spacing() ? word_spacing : 0);
  return width(code) + spacing * scaling();
}

// Each kind of paint that the mode uses must be clear: mode 2 needs both fill and stroke, mode 0
// the fill alone. A clear group hides the text even if it clips.
bool TextState::is_transparent() const {
  const bool is_stroked = render_mode == 1 || render_mode == 2;
  const bool is_filled = render_mode != 1;
  return is_in_clear_group ||
         (!adds_to_clip() && (has_clear_fill || !is_filled) && (has_clear_stroke || !is_stroked));
}

// The pen is a distance in text space, so its translation has to be applied before the matrix of
// the operation.
Affine Scan::matrix_at(const Glyph& glyph) const {
  const Show& show = show_of(glyph);
  return show.matrix * (show.state.font->is_vertical() ? Affine::translate(0, glyph.pen)
                                                       : Affine::translate(glyph.pen, 0));
}

// A flip in the matrix and a negative horizontal scaling cancel each other, hence the sign of the
// product.
bool Scan::is_mirrored(const Glyph& glyph) const {
  const Show& show = show_of(glyph);
  return show.state.is_invisible() && show.matrix.determinant() * show.state.scaling() < 0;
}

geometry::Rect Scan::cell(const Glyph& glyph, double width, const Heights& heights) const {
  const TextState& state = show_of(glyph).state;
  const geometry::Rect extent = state.extent(width * state.font_size * state.scaling(), heights);
  Affine matrix = matrix_at(glyph);
  const Point along{matrix.a, matrix.b};
  // How far the upright axis leans along the line, per unit of height. If the matrix has no
  // direction this is 0 / 0, a NaN that fails the test below, and the matrix stays as it is.
  const double slant = dot(along, {matrix.c, matrix.d}) / dot(along, along);
  if (!state.font->is_vertical() && std::abs(slant) > kRoundingError) {
    // Shears the other way about the middle height, so that the cell does not move sideways. A
    // matrix of 1, 0, 0.2, 1 has a slant of 0.2, and its third number becomes 0.2 - 0.2 = 0.
    matrix = matrix * Affine{1, 0, -slant, 1, slant * extent.center().y, 0};
  }
  return matrix.map_bounds(extent);
}

geometry::Rect Scan::ink(const Glyph& glyph) const {
  return matrix_at(glyph).map_bounds(show_of(glyph).state.ink(*glyph.code));
}

geometry::Rect TextState::ink(const Code& code) const {
  // Takes horiz_scaling itself, as scaling() is 1 in vertical writing although the outline is
  // still scaled across. The rise is added here because matrix_at() leaves it out.
  const Affine size{font_size * horiz_scaling / 100, 0, 0, font_size, 0, text_rise};
  return size.map_bounds(font->ink(code));
}

geometry::Rect TextState::extent(double length, const Heights& heights) const {
  if (!font->is_vertical()) {
    const double up = font->is_upside_down() ? -em() : em();
    return {0, text_rise + heights.descent * up, length, text_rise + heights.ascent * up};
  }
  const double half = em() * horiz_scaling / 200;
  return {-half, text_rise, half, text_rise + length};
}

std::optional<double> Scan::gap(const Glyph& previous, const Glyph& next) const {
  const Show& show = show_of(previous);
  const TextState& state = show.state;
  const bool is_vertical = state.font->is_vertical();

  // In the text space of the glyph before.
  double pen = next.pen;
  double scale = 1;
  double rise = 0;
  const auto is_beside_point = [&] {
    return rise < kMaxRiseOfPoint && (support::is_point(first_character(previous)) ||
                                      support::is_point(first_character(next)));
  };
  if (next.show != previous.show) {
    const Show& other = show_of(next);
    // Without an inverse the two cannot be compared. Glyphs of different containers count as being
    // on different lines, however close they are.
    const auto to_text = show.matrix.inverse();
    if (!to_text || other.container != show.container ||
        other.state.font->is_vertical() != is_vertical ||
        !point_the_same_way(show.matrix, other.matrix)) {
      return std::nullopt;
    }
    const Affine placed = *to_text * matrix_at(next);
    pen = is_vertical ? placed.f : placed.e;
    // What one unit along the later glyph's line measures in the earlier one's text space, needed
    // for its width below.
    scale = placed.a;
    // In em of the larger one.
    const double em = std::max(std::abs(state.em()), std::abs(placed.d * other.state.em()));
    // With ems of 10 and 6, a shift of 3 is a rise of 0.3: too much for one baseline, but allowed
    // if the glyph follows closely.
    rise = std::abs(is_vertical ? placed.e : placed.f) / em;
    if ((rise > kMaxRiseChange && !is_beside_point()) ||
        std::abs(other.state.text_rise - state.text_rise) > kMaxRiseChange * em) {
      return std::nullopt;
    }
  }

  const double em_ahead = state.em() * (is_vertical ? -1 : state.scaling());
  // Avoids dividing by zero. The 0 looks like touching glyphs, so covers_blank() checks the sizes
  // itself.
  if (em_ahead == 0) return 0;
  // Dividing by a signed em makes a gap ahead positive even if the font size is negative. With
  // pens at 0 and 8, a width of 5 and an em of 10, it is 0.3.
  double gap = (pen - previous.pen - state.width(*previous.code)) / em_ahead;
  // Hebrew and Arabic may be drawn in the order in which they are read.
  if (gap < -kRoundingError && !is_vertical &&
      (is_right_to_left(previous) || is_right_to_left(next))) {
    // Measures from the end of the later glyph to the start of the earlier one. With pens at 10
    // and 4, widths of 5 and an em of 10, the gap is -1.1 forwards but 0.1 this way, and the
    // larger counts. This must come before the limit on stepping back.
    const double end = pen + scale * show_of(next).state.width(*next.code);
    gap = std::max(gap, (previous.pen - end) / em_ahead);
  }
  if (gap < -kMaxStepBack ||
      (rise > kMaxBaselineShift && gap > kMaxGapBeforeRise && !is_beside_point())) {
    return std::nullopt;
  }
  return gap;
}

bool Scan::are_apart(size_t first, size_t second) const {
  // Callers may pass an index below zero, which wraps to a huge one and so counts as apart.
  if (first >= glyphs.size() || second >= glyphs.size()) return true;
  const std::string& before = glyphs[first].code->text;
  const std::string& after = glyphs[second].code->text;
  const auto between = gap(glyphs[first], glyphs[second]);
  return !between || support::has_space_between(before, after) ||
         support::is_word_gap(*between, before, after);
}

bool Scan::is_letter_spacing(double gap_in_em, const Glyph& previous, const Glyph& next) const {
  const TextState& state = show_of(previous).state;
  const double spacing = state.char_spacing / state.em();
  // Nothing in the string parts them, whatever they are.
  const bool is_all_spacing =
      next.show == previous.show && spacing > 0 && std::abs(gap_in_em - spacing) < kRoundingError;
  if (!is_all_spacing &&
      !support::is_letter_spacing(gap_in_em, spacing, previous.code->text, next.code->text)) {
    return false;
  }
  const size_t first = &previous - glyphs.data();
  const size_t last = &next - glyphs.data();
  // The pair must stand alone. If either glyph is joined to its outer neighbour, as b is to a in
  // "ab c", the gap before c stays one between words.
  return are_apart(first - 1, first) && are_apart(last, last + 1);
}

double Scan::letter_spacing_of(const Glyph& glyph) const {
  const auto place = static_cast<uint32_t>(&glyph - glyphs.data());
  const auto line = std::ranges::upper_bound(spaced_lines, place, {}, &SpacedLine::end_glyph);
  return line != spaced_lines.end() && line->first_glyph <= place ? line->letter_spacing : 0;
}

bool Scan::is_in_spaced_line(double gap_in_em, const Glyph& previous, const Glyph& next) const {
  const double letter_spacing = letter_spacing_of(next);
  // The spacing of the line is a length on the page, so the gap has to be converted before they
  // are compared.
  return letter_spacing > 0 && !previous.code->is_blank && !next.code->is_blank &&
         may_space_letters(previous, next) &&
         !on_page(gap_in_em, previous).parts_words(letter_spacing);
}

bool Scan::may_space_letters(const Glyph& previous, const Glyph& next) const {
  return show_of(previous).state.char_spacing == 0 &&
         (next.show == previous.show || !show_of(next).is_placed);
}

support::LineSpacing::Gap Scan::on_page(double gap_in_em, const Glyph& previous) const {
  const Show& show = show_of(previous);
  const double em =
      std::abs(show.state.em() * show.state.scaling()) *
      (show.state.font->is_vertical() ? show.matrix.y_scale() : show.matrix.x_scale());
  return {gap_in_em * em, em};
}

bool Scan::is_in_spaced_number(double gap_in_em, const Glyph& previous, const Glyph& next) const {
  const auto may_go_on = [&](size_t i, double gap_after) {
    const TextState& state = show_of(glyphs[i]).state;
    return support::is_number_spacing(gap_after, state.char_spacing / state.em(),
                                      glyphs[i].code->text, glyphs[i + 1].code->text);
  };
  const size_t place = &previous - glyphs.data();
  // The glyphs must be neighbours in the scan, as the indexes below count from them.
  if (&next != &previous + 1 || !may_go_on(place, gap_in_em)) return false;
  std::string_view text = next.code->text;
  const bool follows_sign = support::is_numeric(support::pop_code_point(text));
  // If glyph 5 is the sign and 6 a digit, the other gap is that between 4 and 5. If 6 is the sign,
  // it is that between 6 and 7. A sign at index 0 wraps and is turned away below.
  const size_t other = follows_sign ? place - 1 : place + 1;  // the gap on its other side
  if (other >= glyphs.size() || other + 1 == glyphs.size()) return false;
  const auto other_gap = gap(glyphs[other], glyphs[other + 1]);
  const size_t sign = std::max(place, other);
  // Both gaps must suit a number, and the glyphs on either side of the sign must not be joined to
  // anything further out.
  return other_gap && may_go_on(other, *other_gap) && are_apart(other, other + 1) &&
         are_apart(sign - 2, sign - 1) && are_apart(sign + 1, sign + 2);
}

Separation Scan::separation(const Glyph& previous, const Glyph& next) const {
  // Most glyphs start where the last one ends, which saves looking any further.
  const TextState& state = show_of(previous).state;
  if (next.show == previous.show && next.pen == previous.pen + state.width(*previous.code)) {
    return Separation::None;
  }
  const auto between = gap(previous, next);
  const bool is_apart =
      between &&
      support::is_word_gap(*between, previous.code->text, next.code->text,
                           {state.char_spacing / state.em(), is_continued(previous, next)});
  const auto separation =
      !between                                                   ? Separation::NewLine
      : !is_apart || is_letter_spacing(*between, previous, next) ? Separation::None
      : is_in_spaced_number(*between, previous, next) || is_in_spaced_line(*between, previous, next)
          ? Separation::Seam
          : Separation::Gap;
  if (separation == Separation::None) return separation;
  // Some stand well to the left of their letter. In a font without widths letters look like them.
  if (separation == Separation::Gap && adds_to_letter(next) && is_right_to_left(previous) &&
      !is_right_to_left(next)) {
    return Separation::None;
  }
  if (!adds_to_letter(previous)) return separation;

  // A mark may be drawn back into its letter, or above it. What follows then continues the letter.
  constexpr int kMaxMarks = 4;
  const Glyph* letter = &previous;
  // Goes back over at most four marks and stops at the first glyph of the scan.
  for (int i = 0; i < kMaxMarks && letter != glyphs.data() && adds_to_letter(*letter); ++i) {
    --letter;
  }
  // The smaller value joins more closely, so this relies on the order of the Separation values.
  // The inner call starts from a glyph that adds to no letter, so it returns before this loop.
  return adds_to_letter(*letter) ? separation
                                 : std::min(separation, this->separation(*letter, next));
}

bool Scan::is_continued(const Glyph& previous, const Glyph& next) const {
  // Unsigned, so an earlier operation wraps to a huge count and fails. From operation 4 to 6 the
  // count is 2, and 4 and 5 must both be continued; within one operation nothing is checked.
  const uint32_t count = next.show - previous.show;
  return count <= kMaxShowsBetween &&
         std::ranges::all_of(std::span(shows).subspan(previous.show, count), &Show::is_continued);
}

bool Scan::covers_blank(const Glyph& previous, const Glyph& blank, const Glyph& next) const {
  const auto has_size = [&](const Glyph& glyph) {
    const TextState& state = show_of(glyph).state;
    return state.em() * state.scaling() != 0;
  };
  const auto to_next = gap(previous, next);
  if (!to_next || !has_size(previous) || !has_size(next)) return false;
  if (support::meet(*to_next, previous.code->text, next.code->text)) return true;

  // Kerning may pull both the blank and the letter back. If each starts 0.05 em before the end of
  // the previous glyph, their difference is 0 and the blank is covered.
  const bool is_kerned = *to_next < 0 && *to_next > -kMaxKerning && has_size(blank);
  const auto to_blank = is_kerned ? gap(previous, blank) : std::nullopt;
  return to_blank && support::meet(*to_next - *to_blank);
}

bool Scan::lie_over_each_other(const Glyph& first, const Glyph& second) const {
  const auto between = gap(first, second);
  const auto width = [&](const Glyph& glyph) {
    // Brings each width to em, the unit of the gap, whatever the font size.
    return glyph.code->width / show_of(glyph).state.font->em();
  };
  return between && support::lie_over_each_other(width(first), *between, width(second));
}

}  // namespace pdf_manip::text_run
