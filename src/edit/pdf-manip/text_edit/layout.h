// Fitting a replacement into the place of its match.
#pragma once

#include <vector>

#include "edit/pdf-manip/scan/scan.h"
#include "edit/pdf-manip/text_edit/letter_spacing.h"
#include "edit/pdf-manip/text_edit/options.h"

namespace pdf_manip::text_edit {

struct Letter {
  char32_t character;
  const text_run::Code* code;
};
using Line = std::vector<Letter>;

struct Layout {
  // Lines are lowered by text rise, which leaves the text matrices alone.
  text_run::TextState state_of_line(size_t index) const;
  // `origin` leads from the text space of the first line's start to the page.
  geometry::Rect box(const geometry::Affine& origin) const;

  // What stands between the end of the code's advance and the next glyph, in text space.
  double spacing_after(const text_run::Code& code) const;

  text_run::TextState state;
  LetterSpacing spacing;
  std::vector<Line> lines;  // as they stand from left to right; none for a deletion
  FitPolicy fit_applied = FitPolicy::Exact;
};

// `paragraphs` are the pieces between line feeds, and `width` is that of the match in text space.
// Letters that are read from the right are put in order if `starts_on_right` says where lines
// start. On the page they follow `letter_before`, if there is any.
Layout lay_out(std::vector<Line> paragraphs, const text_run::TextState& state,
               LetterSpacing spacing, double width, FitPolicy fit,
               std::optional<bool> starts_on_right, std::string_view letter_before);

}  // namespace pdf_manip::text_edit
