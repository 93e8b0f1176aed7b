#pragma once

#include <cmath>

#include "api/pdf-engine/text/span.h"
#include "base/geometry/affine.h"
#include "draw/pdf-interpret/font/glyph.h"

namespace pdf_engine::text {

// Where a glyph stands on the page.
struct Placement {
  Placement() = default;
  Placement(const pdf_interpret::font::Glyph& glyph, const geometry::Affine& to_page);

  uint8_t quarter_turns() const {
    if (std::abs(direction.y) > std::abs(direction.x)) return direction.y > 0 ? 1 : 3;
    return direction.x < 0 ? 2 : 0;
  }
  geometry::Point end() const { return pen + direction * advance; }
  geometry::Point visible_end() const { return pen + direction * (advance - padding); }
  // Places a span that starts with this glyph.
  void place(TextSpan& span) const;
  // The same where text runs to the right although its font is vertical, or the other way about.
  Placement turned() const;
  geometry::Rect box() const {
    return geometry::Rect::spanning(pen, end() + geometry::Point{-direction.y, direction.x} * size);
  }

  geometry::Point pen;
  geometry::Point direction{1, 0};  // of writing, with length 1
  double size = 0;                  // of the font, across the line
  double em = 0;                    // the same along it, where the letters may be condensed
  double advance = 0;               // at least a quarter of that
  double padding = 0;               // what that adds to the width of the glyph
  bool is_vertical = false;
  bool is_sign = false;  // moved to the end of its letter (marks.h)
};

}  // namespace pdf_engine::text
