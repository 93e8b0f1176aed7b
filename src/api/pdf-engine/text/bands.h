// Grouping fragments into visual lines.
#pragma once

#include <vector>

#include "api/pdf-engine/text/fragment.h"

namespace pdf_engine::text {

// One visual line, across all columns.
struct TextBand {
  // One cell more than there are boundaries, each with the fragments centred in it.
  std::vector<Line> split_by_boundaries(std::span<const double> boundaries) const;

  Line spans;    // as fragments, which borrow them
  double y = 0;  // the mean of the baselines, but for those of much taller letters
};

// Top to bottom, then left to right: the order that all layout functions expect and keep.
void sort_in_page_order(std::span<Fragment> fragments);

// The bands from top to bottom. Text printed over itself, as for a bold effect, is kept once.
std::vector<TextBand> group_spans_into_bands(Fragments fragments);

}  // namespace pdf_engine::text
