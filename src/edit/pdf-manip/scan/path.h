#pragma once

#include <limits>
#include <optional>

#include "base/geometry/affine.h"
#include "edit/pdf-manip/content_editor.h"

namespace pdf_manip::text_run {

inline constexpr double kInfinity = std::numeric_limits<double>::infinity();
inline constexpr geometry::Rect kEverywhere = {-kInfinity, -kInfinity, kInfinity, kInfinity};
// Grows to the first rectangle that it is united with.
inline constexpr geometry::Rect kNowhere = {kInfinity, kInfinity, -kInfinity, -kInfinity};

// The bounds on the page of what the operation adds to the current path, or nothing if it adds to
// none. Curves lie within their control points. It is everywhere if a number is unreadable.
std::optional<geometry::Rect> path_bounds(const Operation& operation, const geometry::Affine& ctm);

}  // namespace pdf_manip::text_run
