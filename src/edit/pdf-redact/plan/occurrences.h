#pragma once

#include <vector>

#include "edit/pdf-redact/matcher.h"
#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

// The matches of a search text in one scan.
struct Occurrences {
  size_t count = 0;
  Choice glyphs;  // those with a part in a match
  // One for each line of each match, or more around slanted text. Blanks have none of their own.
  std::vector<Rect> boxes;
  // Whether a font misnames any glyph of the scan.
  bool has_misnomers = false;
  // Whether the search text is there, but only within longer numbers.
  bool are_parts_of_numbers = false;
};

// Whether the corners of a box can be written as reals.
bool is_paintable(const Rect& box);

// By the text of the glyphs, by the /ActualText that producers give for ligatures and other glyphs
// which their fonts cannot explain, and by misnomers if the matcher seeks them. `scan` is one of
// the extractor's.
Result<Occurrences> find_occurrences(const search_redact::TextMatcher& matcher,
                                     tavorine_extract::text::Extractor& extractor, const Page& page,
                                     const Scan& scan);

}  // namespace pdf_redact
