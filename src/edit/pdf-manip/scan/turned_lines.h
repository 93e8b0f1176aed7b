#pragma once

#include <optional>
#include <span>
#include <vector>

#include "edit/pdf-manip/scan/view.h"

namespace pdf_manip::text_run {

// The characters of a scan as if each line ran level, with its letters upright. Those of different
// directions are far apart. Slanted and mirrored lines and arcs stay as they are. Nothing if no
// right-to-left letter is turned, which all else is found without.
std::optional<std::vector<PositionedChar>> with_turned_lines_upright(
    const Scan& scan, std::span<const PositionedChar> characters);

}  // namespace pdf_manip::text_run
