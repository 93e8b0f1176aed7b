#pragma once

#include <span>

#include "edit/pdf-redact/area.h"
#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

// Draws the box over a match back from the letters and signs that stay. Where lines are tight, it
// would cut into those above and below, so its top and bottom give way, as far as that takes no
// more than a quarter of its height each. Its ends give way to what is next in the line, but only
// as far as the match's own cells. Boxes that may hide a scan stay as they are, and so do those
// over slanted text.
//
// `scan` is that of the page's content, and `cores` are the areas without their padding.
void spare_neighbours(const Scan& scan, const Choice& chosen, std::span<const Rect> cores,
                      std::span<RedactArea> areas);

}  // namespace pdf_redact
