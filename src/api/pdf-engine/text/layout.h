// Reading order: columns of running text are read one by one. What stands in none is cut in two at
// its widest gutter or blank stretch, again and again.
#pragma once

#include <vector>

#include "api/pdf-engine/text/fragment.h"

namespace pdf_engine::text {

// The lines of fragments that share a reading frame, in reading order. Reorders `fragments`.
std::vector<Line> lay_out(std::span<Fragment> fragments);

}  // namespace pdf_engine::text
