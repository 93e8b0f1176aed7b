// Where the glyphs of a line stand, whatever order they are drawn in.
#pragma once

#include "edit/pdf-manip/scan/scan.h"

namespace pdf_manip::text_edit {

class LinePlaces {
 public:
  // From left to right, on the page.
  struct Span {
    double start = 0;
    double end = 0;
  };

  // Of the line that has the glyph. Borrows the scan.
  LinePlaces(const text_run::Scan& scan, uint32_t glyph);

  Span of(uint32_t glyph) const;
  // How far the glyph stands above the line.
  double rise_of(uint32_t glyph) const;
  // One em of the line.
  double em() const { return em_; }
  // A place in the text space of the glyph.
  double in_text_space_of(uint32_t glyph, double place) const;

 private:
  double place_of(uint32_t glyph, double distance) const;

  const text_run::Scan& scan_;
  geometry::Point right_;  // along the line, one point long
  double em_;
  double height_;
};

}  // namespace pdf_manip::text_edit
