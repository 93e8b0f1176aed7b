// All that the checks of colour and images ask of a content stream, found in one pass.
#pragma once

#include "verify/pdf-compliance/check/colour/spaces.h"

namespace pdf_compliance::check {

struct Painted;

bool is_standard_intent(std::string_view name);

struct Painting {
  // Selected by an operator, or by an inline image.
  DeviceSet device_spaces = 0;
  // Also true of a glyph that takes the colour of its text.
  bool has_color = false;
  // A path, visible text or an inline image mask.
  bool paints = false;

  // The operands of ri that are no standard intents, in order.
  std::vector<std::string> invalid_intents;
  std::optional<Name> first_invalid_inline_intent;
  bool interpolates_inline_image = false;
};

const Painting& painting_of(Context& ctx, const Painted& content);

// Whether the content paints without ever choosing a colour, and so in the initial DeviceGray.
bool has_implicit_gray(Context& ctx, const Painted& content);

}  // namespace pdf_compliance::check
