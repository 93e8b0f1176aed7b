// Reading order: columns of running text are read one by one. What stands in none is cut in two at
// its widest gutter or blank stretch, again and again.
#pragma once

#include <vector>

#include "api/pdf-engine/text/ruled_rows.h"

namespace pdf_engine::text {

// The lines of fragments that share a reading frame, in reading order. Reorders `fragments`.
// `rules` lie in the same frame.
std::vector<Line> lay_out(std::span<Fragment> fragments, std::span<const Rule> rules);

}  // namespace pdf_engine::text
