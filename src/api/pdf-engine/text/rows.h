// Telling whether texts beside each other are read in rows or one after the other.
#pragma once

#include <span>

#include "api/pdf-engine/text/bands.h"

namespace pdf_engine::text {

// Figures, signs and single letters, as along a chart or in a formula, are none.
inline bool is_text(size_t letters, size_t lines) {
  return static_cast<double>(letters) >= 2.15 * static_cast<double>(lines);
}

// As the rest of a sentence does. A single letter may well be a variable.
bool begins_with_small_letters(std::string_view text);

// Whether it is a number, or stands for one as a dash does in an empty cell.
bool is_figure(Fragments cell);

// Whether one text is of no use without the other, such as a label and its value.
bool is_pair(Fragments left, Fragments right);

// Whether the left text can be the mark of a list, and the right one its item. Only together do
// such marks make a list: all that stands on the left, each beside a text.
bool is_item(Fragments left, Fragments right);

// The same in the mirror, as for a label and its tick.
bool is_ticked(Fragments left, Fragments right);

// Whether some line on the left of a gutter shares its height with one on the right.
bool stand_side_by_side(std::span<const TextBand> bands, double gutter);

// Whether the text on both sides of a gutter is read row by row, as in a table or a form, rather
// than one side after the other. Columns of running text are known without it.
bool reads_in_rows(std::span<const TextBand> bands, double gutter);

}  // namespace pdf_engine::text
