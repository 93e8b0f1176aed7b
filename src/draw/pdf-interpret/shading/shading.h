#pragma once

#include <memory>
#include <optional>
#include <variant>

#include "base/geometry/affine.h"
#include "base/geometry/rect.h"
#include "base/support/hash.h"
#include "draw/pdf-interpret/color/color_space.h"
#include "draw/pdf-interpret/shading/mesh.h"
#include "draw/pdf-interpret/shading/shading_function.h"

namespace pdf_interpret {

// Type 1: the colour is a function of the position.
struct FunctionBased {
  ShadingFunction function;
  geometry::Rect domain;
  geometry::Affine matrix;  // from the domain to shading space
};

// Types 2 and 3: the colour changes along an axis, or from one circle to another.
struct RadialAxial {
  ColorRamp ramp;
  geometry::Point start;
  geometry::Point end;
  double start_radius = 0;
  double end_radius = 0;
  bool extend_start = false;
  bool extend_end = false;
  bool is_axial = false;
};

// A gradient whose two ends coincide. It paints nothing, not even its background.
struct EmptyShading {};

using ShadingType = std::variant<EmptyShading, FunctionBased, RadialAxial, Mesh>;

// A shading dictionary as read (ISO 32000-1, 8.7.4.5). Immutable; any thread may paint it.
struct Shading {
  // From a dictionary or stream; null if it is unusable. `cache` keeps the result.
  static std::shared_ptr<const Shading> create(const pdf_syntax::Object& object, Cache& cache,
                                               const WarningSink& warning_sink);

  size_t memory_size() const;

  ShadingType type;
  ColorSpace color_space;
  Rgba8 background;                    // transparent if there is none
  std::optional<geometry::Rect> bbox;  // in shading space
  support::Hash128 cache_key;
};

}  // namespace pdf_interpret
