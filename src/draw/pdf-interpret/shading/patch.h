#pragma once

#include <array>

#include "base/support/functional.h"
#include "draw/pdf-interpret/shading/mesh.h"

namespace pdf_interpret {

using Triangle = std::array<MeshVertex, 3>;

// How far, in pixels, the sides of a patch's triangles stray from its curves, unless the patch is
// too large for that. Painting that far beyond each triangle leaves no gap between patches.
inline constexpr double kPatchTolerance = 0.06;

// Cuts a patch in device space into triangles that overlap a little: 19 by 19 cells of two each,
// or fewer if the patch is small.
void to_triangles(const Patch& patch, support::FunctionRef<void(const Triangle&)> paint);

}  // namespace pdf_interpret
