// Reading the cells of a table, which are lines whose gaps stand below one another.
#pragma once

#include <vector>

#include "api/pdf-engine/text/bands.h"

namespace pdf_engine::text {

// Appends the region's lines to `out`: across, but cell by cell where a row has cells of several
// lines.
void band_based_blocks(Fragments region, double median_font_size, std::vector<Line>& out);

}  // namespace pdf_engine::text
