#pragma once

#include <string_view>

#include "fonts/font-data/standard_font.h"

namespace tavorine_forms {

// The face in which a field with this font is drawn, by the font's own name or a customary resource
// name such as "HeBo": one of the four styles of Helvetica or Times, or Courier.
font_data::StandardFont face_for_font(std::string_view name);

}  // namespace tavorine_forms
