// The stretches of a match on a page with letters from the right.
#pragma once

#include "edit/pdf-manip/text_edit/stretches.h"

namespace pdf_manip::text_edit {

// Whether the line that has the match is read from the right, or its parts are to be put in order.
bool needs_places(const PageText& page, const Occurrence& match);

// As `changed_stretches`, but by the places of the words, as they may be drawn in any order.
std::vector<Column> changed_stretches_by_place(const PageText& page, const Occurrence& match,
                                               std::string_view new_text, bool may_keep_words);

// From left to right, in the text space of the first glyph.
struct PlaceInLine {
  double start = 0;
  double end = 0;
  double text_rise = 0;  // of the letters
};

// That of the old text, up to what the new one is to meet.
PlaceInLine place_in_line(const PageText& page, const Stretch& stretch);

}  // namespace pdf_manip::text_edit
