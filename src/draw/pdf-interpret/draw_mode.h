// How a device is to paint a shape.
#pragma once

#include <cstdint>
#include <span>
#include <variant>

namespace pdf_interpret {

enum class FillRule : uint8_t { NonZero, EvenOdd };
enum class LineCap : uint8_t { Butt, Round, Square };
enum class LineJoin : uint8_t { Miter, Round, Bevel };

// In the order of ISO 32000-1, 11.3.5.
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

// As the file gives them, in user space: any number may be zero, negative or huge.
struct StrokeProps {
  float line_width = 1;
  LineCap line_cap = LineCap::Butt;
  LineJoin line_join = LineJoin::Miter;
  float miter_limit = 10;
  std::span<const float> dash_array;  // borrowed from the graphics state
  float dash_offset = 0;
};

// Fill by a rule, or stroke.
using PathDrawMode = std::variant<FillRule, StrokeProps>;

struct FillGlyph {};
struct InvisibleGlyph {};
using GlyphDrawMode = std::variant<FillGlyph, StrokeProps, InvisibleGlyph>;

}  // namespace pdf_interpret
