// The blanks that glyphs leave for later ones. Some producers draw the words of a line first, and
// then the hyphens between them in another font.
#pragma once

#include <vector>

#include "api/pdf-engine/text/placement.h"
#include "api/pdf-engine/text/span.h"

namespace pdf_engine::text {

// Those in the last text that has some. Each stands for a space in a span.
class Gaps {
 public:
  // Notes the gap that the next character of the last span is for.
  void add(const std::vector<TextSpan>& spans, geometry::Point start, geometry::Point end);
  void clear() { gaps_.clear(); }

  // If the glyph stands in a gap, splits the span there. What follows the gap becomes the last
  // span. Returns whether it did.
  bool make_room(const Placement& glyph, std::vector<TextSpan>& spans);

  // The gap at the end of the last span may be there only because an accent is narrower than its
  // letter, which stands here.
  void narrow_last(const Placement& letter, std::vector<TextSpan>& spans);

 private:
  struct Gap {
    size_t span;
    size_t text_before;  // in bytes
    size_t glyphs_before;
    geometry::Point start;
    geometry::Point end;
  };

  std::vector<Gap> gaps_;
};

}  // namespace pdf_engine::text
