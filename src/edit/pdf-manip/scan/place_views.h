// The ways to read the characters of a page by their places, in whatever order they are drawn.
#pragma once

#include "edit/pdf-manip/scan/view.h"

namespace pdf_manip::text_run {

// By their places on the page, or on each column or cell, as far as these are drawn one by one.
enum class LineOrder { OfPlaces, OfColumns };

// Each line from left to right, and the last one first. So stands a right-to-left text as it is
// seen, even where it goes on in the next line, however a producer orders the words of a line.
//
// `starts` can tell for each character of the page where it counts. Otherwise its middle does.
View with_last_line_first(const View& view, LineOrder order, std::span<const double> starts = {});

// For that, each mark in the place of the letter that is drawn after it and that it stands over, as
// its own would part a word between two letters. A letter before that stands on its right may be
// that of the mark. Nothing if no mark moves.
//
// Some office programs draw the dots of a ligature as such marks, with the text of its second
// letter. There is a second view if a letter has several with a text.
std::vector<View> with_marks_on_letters(const View& view);

// The lines of such a view as they are read, from the first one on, each cell by itself. A text can
// go on in the next line, but not in another cell. There is a further view if the Latin texts of
// lines from the right may have been drawn from either side, and for the paragraphs from the right
// on a page with more letters from the left.
std::vector<View> in_reading_order(const View& lines);

// With nothing to be found in the lines that have neither right-to-left letters nor Arabic or
// Persian digits.
View with_lines_from_right_alone(View lines);

// With what no text has before each line, which keeps a match from going on there.
View with_lines_apart(const View& view);

}  // namespace pdf_manip::text_run
