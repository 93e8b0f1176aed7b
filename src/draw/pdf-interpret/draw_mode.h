// How a device is to paint a shape.
#pragma once

#include <variant>

#include "base/raster/style.h"

namespace pdf_interpret {

using raster::BlendMode;
using raster::FillRule;
using raster::LineCap;
using raster::LineJoin;

// As the file gives them, in user space. The dashes are borrowed from the graphics state.
using StrokeProps = raster::Stroke;

// Fill by a rule, or stroke.
using PathDrawMode = std::variant<FillRule, StrokeProps>;

struct FillGlyph {};
struct InvisibleGlyph {};
using GlyphDrawMode = std::variant<FillGlyph, StrokeProps, InvisibleGlyph>;

}  // namespace pdf_interpret
