// From the spans of a page, in drawing order, to its text in reading order.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "api/pdf-engine/text/span.h"

namespace pdf_engine::text {

// Upright text comes first, then that of each further quarter turn.
std::vector<TextBlock> group_spans_into_blocks(std::span<const TextSpan> spans);

// One line per block, with words that were hyphenated at a line's end joined again. Text that is
// not empty ends with one line feed.
std::string page_text(std::span<const TextSpan> spans);

}  // namespace pdf_engine::text
