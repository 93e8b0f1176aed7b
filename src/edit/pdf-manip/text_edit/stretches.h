// Which stretches of a match an edit replaces, so that all else keeps its glyphs and styles.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "edit/pdf-manip/text_edit/match.h"
#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {

struct Stretch {
  TextRange old_text;  // neither starts nor ends with a gap
  std::string new_text;
  // Whether a blank on that side goes too, so that the new text meets what stays there.
  bool closes_gap_before = false;
  bool closes_gap_after = false;
  // What the gaps in it and beside it say against the change. There can be other obstacles.
  std::optional<Unsupported> obstacle;
};

// A part of a match that neither a line end nor a gap wider than one between words parts. If a
// stretch of it gets longer or shorter, the rest moves along.
struct Column {
  GlyphRange glyphs;
  std::vector<Stretch> changed;
};

// With all of the match as one stretch if none of its words changes, or none can by itself.
std::vector<Column> changed_stretches(const PageText& page, TextRange match,
                                      std::string_view new_text);
std::vector<Column> whole_match(const PageText& page, TextRange match, std::string_view new_text);

// Whether another word can take the place of one of them, for a match that has an obstacle as a
// whole.
bool has_replaceable_word(const PageText& page, TextRange match);

}  // namespace pdf_manip::text_edit
