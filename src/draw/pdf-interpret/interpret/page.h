#pragma once

#include <optional>

#include "base/geometry/affine.h"

namespace pdf_syntax {
class Dict;
class Page;
class Stream;
}  // namespace pdf_syntax

namespace pdf_interpret {

class Context;
class Device;

// From the page's user space to its rotated crop box, at one unit per point. The origin is the
// bottom left corner, or with `invert_y` the top left.
geometry::Affine initial_transform(const pdf_syntax::Page& page, bool invert_y);

// Draws the page's content and then, as the settings allow, the appearances of its annotations.
// Can throw support::WorkLimitExceeded.
void interpret_page(const pdf_syntax::Page& page, Context& context, Device& device);

// The normal appearance of an annotation in its current state.
std::optional<pdf_syntax::Stream> normal_appearance_stream(const pdf_syntax::Dict& annotation);

}  // namespace pdf_interpret
