/*
 * Turns a glyph and its matrix into a pen position, a unit direction and sizes measured along and
 * across the line. The constructor derives these once; place() copies them into a span, and
 * turned() derives the placement for the other writing mode.
 */
#include "api/pdf-engine/text/placement.h"

namespace pdf_engine::text {

using geometry::Affine;
using geometry::Point;

Placement::Placement(const pdf_interpret::font::Glyph& glyph, const Affine& to_page) {
  const bool vertical = is_vertical = glyph.font().is_vertical();
  // Most text is level, and needs neither a root nor a division.
  const bool is_level = !vertical && to_page.b == 0 && to_page.a > 0;
  const double scale = is_level ? to_page.a : to_page.x_scale();
  const Point along = vertical ? Point{-to_page.c, -to_page.d} : Point{to_page.a, to_page.b};
  const double unit = vertical ? along.length() : scale;

  pen = vertical ? to_page * glyph.pen() : to_page.translation();
  // A collapsed matrix has no length to divide by, so the direction keeps its default of (1, 0).
  if (!is_level && unit > 0) direction = {along.x / unit, along.y / unit};
  const double em_size = 1000 * glyph.font().em_size();
  // Dividing the area by the length of the baseline leaves out any shear: a=10, b=0, c=3, d=10
  // gives 100 / 10 = 10.
  size = em_size * (is_level    ? std::abs(to_page.d)
                    : scale > 0 ? std::abs(to_page.determinant()) / scale
                                : to_page.y_scale());
  em = em_size * unit;
  const auto width = glyph.advance();
  const double measured = width ? (vertical ? -*width : *width) * unit : em / 2;
  // With an em of 12 and a width of 2, the advance is 3 and the padding 1, so visible_end() still
  // lies 2 from the pen. Zero or negative widths get no padding.
  advance = measured > em / 4 ? measured : em / 4;
  if (measured > 0) padding = advance - measured;
}

void Placement::place(TextSpan& span) const {
  span.x = pen.x;
  span.y = pen.y;
  span.font_size = span.height = size;
  span.width = advance;
  span.quarter_turns = quarter_turns();
  // Directions within about 11.5 degrees of an axis count as straight.
  span.is_slanted = std::fmin(std::abs(direction.x), std::abs(direction.y)) > 0.2;
}

Placement Placement::turned() const {
  // A vertical font has its pen above the middle of the glyph.
  const Point up = is_vertical ? -direction : Point{-direction.y, direction.x};
  const Point right{up.y, -up.x};
  const Point offset =
      right * (0.5 * (is_vertical ? size : em)) + up * (0.88 * (is_vertical ? em : size));
  Placement other;
  other.pen = is_vertical ? pen - offset : pen + offset;
  other.direction = is_vertical ? right : -up;
  other.size = em;
  // One em replaces the glyph's own advance, so turning twice restores the pen and direction but
  // not the width.
  other.em = other.advance = size;
  other.is_vertical = !is_vertical;
  return other;
}

}  // namespace pdf_engine::text
