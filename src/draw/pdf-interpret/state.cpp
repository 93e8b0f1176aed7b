/*
 * Stores dash patterns in the graphics state and converts the numeric operands for line caps and
 * joins.
 */
#include "draw/pdf-interpret/state.h"

#include "base/support/checked.h"

namespace pdf_interpret {

void GraphicsState::set_dash(std::span<const double> lengths, double phase) {
  dash_offset = static_cast<float>(phase);
  dash_array.clear();
  // `first` must not be asked for more than the span holds, hence the minimum.
  for (const double length : lengths.first(std::min(lengths.size(), kMaxDashCount))) {
    dash_array.push_back(static_cast<float>(length));
  }
}

LineCap convert_line_cap(double value) {
  // Saturating avoids an undefined conversion; a huge number ends up as the default.
  switch (support::saturate_cast<int>(value)) {
    case 1: return LineCap::Round;
    case 2: return LineCap::Square;
    default: return LineCap::Butt;
  }
}

LineJoin convert_line_join(double value) {
  switch (support::saturate_cast<int>(value)) {
    case 1: return LineJoin::Round;
    case 2: return LineJoin::Bevel;
    default: return LineJoin::Miter;
  }
}

}  // namespace pdf_interpret
