#pragma once

#include "draw/pdf-interpret/color/color_space.h"

namespace pdf_interpret {

// A colour as the content stream gave it.
struct Color {
  Components components;
  ColorSpace space;
  float alpha = 1;

  static Color from_rgba(Rgba c) { return {{c.r, c.g, c.b}, ColorSpace::device_rgb(), c.a}; }

  // Recent results are remembered, so asking again for each glyph is cheap.
  Rgba8 to_rgba8() const { return space.to_rgba8(components, alpha); }
  Rgba to_rgba() const { return space.to_rgba(components, alpha); }

  friend bool operator==(const Color&, const Color&) = default;
};

}  // namespace pdf_interpret
