// The blanks that glyphs leave for later ones. Some producers draw the words of a line first, and
// then the hyphens between them in another font, the marks of footnotes or the number of the page.
#pragma once

#include <vector>

#include "api/pdf-engine/text/placement.h"
#include "api/pdf-engine/text/span.h"

namespace pdf_engine::text {

// Those in the last text that has some.
class Gaps {
 public:
  // A place on the page, and what the span has before it.
  struct Edge {
    geometry::Point pen;
    size_t text;  // in bytes
    size_t glyphs;
  };
  static Edge end_of(const TextSpan& span, geometry::Point pen);

  // Notes a gap in the last span, which has blanks for it between both edges. The next character
  // stands at `end`.
  void add(const std::vector<TextSpan>& spans, const Edge& start, const Edge& end);
  void clear() { gaps_.clear(); }

  // If the glyph stands in a gap, splits the span there. What follows the gap becomes the last
  // span. Returns whether it did.
  bool make_room(const Placement& glyph, std::vector<TextSpan>& spans);

  // The gap at the end of the last span may be there only because an accent is narrower than its
  // letter, which stands here.
  void narrow_last(const Placement& letter, std::vector<TextSpan>& spans);

 private:
  struct Gap {
    bool has_room_for(const Placement& glyph) const;

    size_t span;
    double font_size;  // of the text around it
    Edge start;
    Edge end;
  };

  std::vector<Gap> gaps_;
};

}  // namespace pdf_engine::text
