// From the spans of a page, in drawing order, to its text in reading order.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "api/pdf-engine/text/ruled_rows.h"
#include "api/pdf-engine/text/span.h"

namespace pdf_engine::text {

// Upright text comes first, then that of each further quarter turn. `rules` are those of the page.
std::vector<TextBlock> group_spans_into_blocks(std::span<const TextSpan> spans,
                                               std::span<const Rule> rules = {});

// One line per block, with words that were hyphenated at a line's end joined again. Text that is
// not empty ends with one line feed.
std::string page_text(std::span<const TextSpan> spans, std::span<const Rule> rules = {});

// The same for a search, of spans with Detail::Seams. It has a kBreak wherever a word may go on in
// the next line. If some lines of a page from the left start on the right, a second text has them
// as if they did not.
std::vector<std::string> texts_to_search(std::span<const TextSpan> spans,
                                         std::span<const Rule> rules);
// For a search, too. Both have nothing where that has the text already:
// The lines of a page with right-to-left letters as they stand there, from left to right.
std::optional<std::string> text_as_drawn(std::span<const TextSpan> spans,
                                         std::span<const Rule> rules);
// The text of a page whose lines are numbered, without the numbers that interrupt its sentences.
std::optional<std::string> without_line_numbers(std::string_view page_text);

}  // namespace pdf_engine::text
