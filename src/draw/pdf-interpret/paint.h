#pragma once

#include <variant>

#include "draw/pdf-interpret/color/color.h"
#include "draw/pdf-interpret/pattern/pattern.h"

namespace pdf_interpret {

// What a shape is painted with. It carries the alpha of the graphics state, and a pattern is
// already placed in device space.
using Paint = std::variant<Color, Pattern>;

inline float alpha_of(const Paint& paint) {
  const auto* color = std::get_if<Color>(&paint);
  return color != nullptr ? color->alpha : std::get<Pattern>(paint).alpha();
}

inline Paint with_alpha(Paint paint, float alpha) {
  if (auto* color = std::get_if<Color>(&paint)) {
    color->alpha = alpha;
  } else {
    std::get<Pattern>(paint).set_alpha(alpha);
  }
  return paint;
}

}  // namespace pdf_interpret
