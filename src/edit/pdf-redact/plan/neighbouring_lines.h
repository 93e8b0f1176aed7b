#pragma once

#include <span>

#include "edit/pdf-redact/area.h"
#include "edit/pdf-redact/plan/removal.h"

namespace pdf_redact {

// Where lines are tight, the box over a match would cut into the letters above and below it. Draws
// its top and bottom back to those that stay, as far as that takes no more than a quarter of its
// height each. Boxes that may hide a scan stay as they are, and so do those over slanted text.
//
// `scan` is that of the page's content, and `cores` are the areas without their padding.
void spare_neighbouring_lines(const Scan& scan, const Choice& chosen, std::span<const Rect> cores,
                              std::span<RedactArea> areas);

}  // namespace pdf_redact
