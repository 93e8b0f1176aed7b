// How shapes are outlined and combined.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

namespace raster {

enum class FillRule : uint8_t { NonZero, EvenOdd };

enum class Edges : uint8_t {
  Smooth,  // a pixel is painted as far as it is covered
  Hard,    // a pixel that is touched is painted whole
};

enum class LineCap : uint8_t { Butt, Round, Square };
enum class LineJoin : uint8_t { Miter, Round, Bevel };

// Lengths are in the space of the path. Any number may be zero, negative or huge.
struct Stroke {
  float line_width = 1;
  LineCap line_cap = LineCap::Butt;
  LineJoin line_join = LineJoin::Miter;
  float miter_limit = 10;
  // Dashes and gaps in turn. The line is solid if one is negative or all are too short to see.
  std::span<const float> dash_array;
  float dash_offset = 0;
  // A thinner line is drawn this wide, but its ends, and the dots that they make, grow no longer.
  float least_width = 0;

  float drawn_width() const { return std::max(line_width, least_width); }

  // How far from its path the stroke can paint.
  double reach() const {
    constexpr double kCorner = 1.5;
    const bool has_spikes = line_join == LineJoin::Miter && miter_limit > kCorner;
    return drawn_width() / 2.0 * (has_spikes ? miter_limit : kCorner);
  }
};

// ISO 32000-2, 11.3.5.
enum class BlendMode : uint8_t {
  Normal,
  Multiply,
  Screen,
  Overlay,
  Darken,
  Lighten,
  ColorDodge,
  ColorBurn,
  HardLight,
  SoftLight,
  Difference,
  Exclusion,
  Hue,
  Saturation,
  Color,
  Luminosity,
};

}  // namespace raster
