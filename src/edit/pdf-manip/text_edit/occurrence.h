// What a search finds on a page, from a reading of its text and back.
#pragma once

#include <optional>

#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {

// What the characters from `start` to `end` of a reading are or, if the text has no readings, of
// the text itself. Nothing if no glyph shows any of them.
std::optional<Occurrence> occurrence_at(const PageText& page, text_run::TextSource source,
                                        uint8_t reading, uint32_t start, uint32_t end);
// Nothing unless a search could have found what the token names.
std::optional<Occurrence> locate(const PageText& page, const token::MatchToken& token);

// The characters of an occurrence as it is read, with their places in the text.
Reading read(const PageText& page, const Occurrence& found);
// Those from `start` to `end` of what `read` gives for a match. Nothing if others stand among them.
std::optional<Occurrence> part_of(const PageText& page, const Occurrence& match,
                                  const Reading& as_read, uint32_t start, uint32_t end);
// Without the marks of gaps and line ends.
std::string to_text(std::u32string_view characters);

}  // namespace pdf_manip::text_edit
