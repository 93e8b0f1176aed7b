// Finding columns in lines whose gaps stand below one another.
#pragma once

#include <vector>

#include "api/pdf-engine/text/bands.h"

namespace pdf_engine::text {

// Appends the region's lines to `out`: row by row, but column by column where rows share their
// gutters and do not make a table.
void band_based_blocks(Fragments region, double median_font_size, std::vector<Line>& out);

}  // namespace pdf_engine::text
