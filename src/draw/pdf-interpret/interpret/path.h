// Painting with the current graphics state.
#pragma once

#include "base/geometry/path.h"
#include "draw/pdf-interpret/draw_mode.h"
#include "draw/pdf-interpret/paint.h"

namespace pdf_interpret {

class Context;
class Device;

// Coordinates that differ by no more than this coincide.
inline constexpr double kGeometryTolerance = 1.0 / 256;

// The paint of the stroking or the filling side.
Paint get_paint(const Context& context, bool stroke);

// Both take user space, and paint nothing in hidden content.
void fill_path_impl(Context& context, Device& device, const geometry::Path& path, FillRule rule);
void stroke_path_impl(Context& context, Device& device, const geometry::Path& path);

// The operator sh: fills the whole clip with a shading that lies in user space.
void paint_shading(Context& context, Device& device, Pattern shading);

}  // namespace pdf_interpret
