// Fitting a replacement into the place of its match.
#pragma once

#include <vector>

#include "edit/pdf-manip/scan/scan.h"
#include "edit/pdf-manip/text_edit/letter_spacing.h"
#include "edit/pdf-manip/text_edit/options.h"
#include "edit/pdf-manip/text_edit/replacement_order.h"

namespace pdf_manip::text_edit {

struct Letter {
  char32_t character;  // as it is read; of a ligature, the first one
  const text_run::Code* code;
};
using Line = std::vector<Letter>;

// Where a match lies along its line, in the text space of its first glyph.
struct Extent {
  double start = 0;  // to the left of that glyph if the letters are drawn one by one from the right
  double width = 0;  // with the spacing after the last letter, and never negative
  // Where the last letter ends to the eye, if all lines of a replacement are to end there too.
  // Otherwise they start where the match does.
  std::optional<double> kept_end;
};

struct Layout {
  // Lines are lowered by text rise, which leaves the text matrices alone.
  text_run::TextState state_of_line(size_t index) const;
  // In the text space of the match's first glyph, which `matrix` takes to the page.
  double start_of_line(size_t index) const;
  double end_of_line(size_t index) const;
  geometry::Rect box(const geometry::Affine& matrix) const;

  // What stands between the end of the code's advance and the next glyph, in text space.
  double spacing_after(const text_run::Code& code) const;

  Extent place;  // of the match
  text_run::TextState state;
  LetterSpacing spacing;
  std::vector<Line> lines;  // as they stand from left to right; none for a deletion
  FitPolicy fit_applied = FitPolicy::Exact;
  // Whether each letter that its glyph does not state gets an /ActualText.
  bool tells_letters = false;
};

// `paragraphs` are the pieces between line feeds, as they are read.
Layout lay_out(std::vector<Line> paragraphs, const text_run::TextState& state,
               LetterSpacing spacing, const Extent& place, FitPolicy fit, const Order& order);

}  // namespace pdf_manip::text_edit
