// Reading the cells of a table, which are lines whose gaps stand below one another.
#pragma once

#include <vector>

#include "api/pdf-engine/text/bands.h"

namespace pdf_engine::text {

// Appends the region's lines to `out`: across, but cell by cell where a row has cells of several
// lines.
void band_based_blocks(Fragments region, double median_font_size, std::vector<Line>& out);

// The lines of a cell, from top to bottom.
using CellBands = std::vector<TextBand>;

// The lines of a row between two rules, from cell to cell, or nothing if they are better read
// across or the cells were not drawn one by one.
std::vector<Line> read_ruled_cells(std::span<const CellBands> row, bool is_centred);

}  // namespace pdf_engine::text
