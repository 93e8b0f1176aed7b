// The gutters between the cells of a row, which its lines leave free one below the other.
#pragma once

#include <span>
#include <vector>

#include "api/pdf-engine/text/bands.h"

namespace pdf_engine::text {

// What a line leaves free, from the left margin to the right. Gaps that can be in a text do not
// count. Where a text fills its cell and goes on below, the next cell can be closer than elsewhere,
// and its own words further apart. Whether it does shows in `lower`: the next line, or this one if
// the cell began above. Figures above or beside each other do not, however close their columns are.
std::vector<Extent> free_space(const TextBand& line, const TextBand& lower, double font_size);

// What both leave free, or nothing if that closes a gutter. Both are sorted.
std::vector<Extent> common_space(std::span<const Extent> gutters, std::span<const Extent> line,
                                 double font_size);

// Without the margins.
std::span<const Extent> gutters_in(std::span<const Extent> space);

// The middles of those gutters.
std::vector<double> boundaries_in(std::span<const Extent> space);

}  // namespace pdf_engine::text
