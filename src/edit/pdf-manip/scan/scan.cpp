#include "edit/pdf-manip/scan/scan.h"

#include <cmath>

namespace pdf_manip::text_run {
namespace {

using geometry::Affine;
using geometry::Point;

// How far, in em, a glyph may stray from the one before it and still share its line.
constexpr double kMaxBaselineShift = 0.2;
constexpr double kMaxRiseChange = 0.6;
constexpr double kMaxStepBack = 1;
constexpr double kRoundingError = 1e-6;

bool point_the_same_way(const Affine& first, const Affine& second) {
  const Point a{first.a, first.b};
  const Point b{second.a, second.b};
  return std::abs(cross(a, b)) < 0.1 * dot(a, b);
}

// Some producers part two words by the character spacing of a string that holds just the last
// letter of one and the first of the other. Only longer strings are spaced out for their looks.
double letter_spacing_in_em(const Show& show) {
  const double spacing = show.state.char_spacing / show.state.em();
  return show.glyph_count > 2 && spacing > 0 && spacing < 1 ? spacing : 0;
}

}  // namespace

double TextState::advance(const Code& code) const {
  const double spacing = char_spacing + (code.takes_word_spacing() ? word_spacing : 0);
  return (code.width * font_size + spacing) * scaling();
}

Affine Scan::matrix_at(const Glyph& glyph) const {
  const Show& show = show_of(glyph);
  return show.matrix * (show.state.font->is_vertical() ? Affine::translate(0, glyph.pen)
                                                       : Affine::translate(glyph.pen, 0));
}

geometry::Rect Scan::cell(const Glyph& glyph) const {
  const TextState& state = show_of(glyph).state;
  const double width = glyph.code->width * state.font_size * state.scaling();
  return matrix_at(glyph).map_bounds(
      state.extent(width, state.font->descent(), state.font->ascent()));
}

geometry::Rect TextState::extent(double length, double descent, double ascent) const {
  if (!font->is_vertical()) {
    const double up = font->is_upside_down() ? -em() : em();
    return {0, text_rise + descent * up, length, text_rise + ascent * up};
  }
  const double half = em() * horiz_scaling / 200;
  return {-half, text_rise, half, text_rise + length};
}

Separation Scan::separation(const Glyph& previous, const Glyph& next, double gap_em) const {
  const Show& show = show_of(previous);
  const TextState& state = show.state;
  const bool is_vertical = state.font->is_vertical();

  double pen = next.pen;
  if (next.show != previous.show) {
    const Show& other = show_of(next);
    const auto to_text = show.matrix.inverse();
    if (!to_text || other.container != show.container ||
        other.state.font->is_vertical() != is_vertical ||
        !point_the_same_way(show.matrix, other.matrix)) {
      return Separation::NewLine;
    }
    const Point origin = *to_text * matrix_at(next).translation();
    const double em = std::abs(state.em());
    if (std::abs(is_vertical ? origin.x : origin.y) > kMaxBaselineShift * em ||
        std::abs(other.state.text_rise - state.text_rise) > kMaxRiseChange * em) {
      return Separation::NewLine;
    }
    pen = is_vertical ? origin.y : origin.x;
  }

  const double em_ahead = state.em() * (is_vertical ? -1 : state.scaling());
  if (em_ahead == 0) return Separation::None;
  const double end = previous.pen + previous.code->width * state.font_size * state.scaling();
  const double gap = (pen - end) / em_ahead;
  if (gap < -kMaxStepBack) return Separation::NewLine;
  return gap - letter_spacing_in_em(show) > gap_em + kRoundingError ? Separation::Gap
                                                                    : Separation::None;
}

}  // namespace pdf_manip::text_run
