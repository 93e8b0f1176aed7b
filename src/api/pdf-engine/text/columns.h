// Finding columns in lines whose gaps stand below one another.
#pragma once

#include <vector>

#include "api/pdf-engine/text/bands.h"

namespace pdf_engine::text {

inline constexpr double kNarrowestGutter = 10;

// How wide a gap must be to part columns rather than words, judged by the gaps in these bands.
double compute_adaptive_column_gap(std::span<const TextBand> bands);

// Appends the region's lines to `out`: row by row, but column by column where at least three rows
// share their gutters.
void band_based_blocks(Fragments region, double median_font_size, std::vector<Line>& out);

}  // namespace pdf_engine::text
