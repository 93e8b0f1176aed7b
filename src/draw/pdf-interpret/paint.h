#pragma once

#include <variant>

#include "draw/pdf-interpret/color/color.h"
#include "draw/pdf-interpret/pattern/pattern.h"

namespace pdf_interpret {

// What a shape is painted with. It carries the alpha of the graphics state, and a pattern is
// already placed in device space.
using Paint = std::variant<Color, Pattern>;

}  // namespace pdf_interpret
