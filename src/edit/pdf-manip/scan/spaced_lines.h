#pragma once

#include <vector>

#include "edit/pdf-manip/scan/scan.h"

namespace pdf_manip::text_run {

// Those of a scan that is complete but for them. Text is extracted by the same rule in
// pdf-engine/text/spaced_line.h.
std::vector<SpacedLine> find_spaced_lines(const Scan& scan);

}  // namespace pdf_manip::text_run
