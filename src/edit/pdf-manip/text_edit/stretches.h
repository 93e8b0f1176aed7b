// Which stretches of a match an edit replaces, so that all else keeps its glyphs and styles.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "edit/pdf-manip/text_edit/match.h"
#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {

struct Stretch {
  // The first part takes the new text, and the others go.
  Occurrence old_text;
  std::string new_text;
  // What stays on that side if a blank goes too, so that the new text meets it.
  std::optional<uint32_t> glyph_before;
  std::optional<uint32_t> glyph_after;
  // What the gaps in it and beside it say against the change. There can be other obstacles.
  std::optional<Unsupported> obstacle;
};

// A part of a match that neither a line end nor a gap wider than one between words parts. If a
// stretch of it gets longer or shorter, the rest moves along.
struct Column {
  std::vector<uint32_t> glyphs;  // from its start, which is on the right if it is read from there
  std::vector<Stretch> changed = {};
  bool is_placed = false;  // whether the places of the glyphs tell their order
  bool is_from_right = false;
};

// With all of the match as one stretch if none of its words changes, or none can by itself.
std::vector<Column> changed_stretches(const PageText& page, const Occurrence& match,
                                      std::string_view new_text);
std::vector<Column> whole_match(const PageText& page, const Occurrence& match,
                                std::string_view new_text);

// Whether another word can take the place of one of them, for a match that has an obstacle as a
// whole.
bool has_replaceable_word(const PageText& page, TextRange match);

}  // namespace pdf_manip::text_edit
