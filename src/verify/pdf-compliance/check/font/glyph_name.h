#pragma once

#include <string_view>

namespace pdf_compliance::check {

// Whether the Adobe Glyph List has the name, or it is of a conventional form such as "uni20AC". A
// suffix or a ligature ("A.sc", "f_f") does not pass.
bool is_valid_agl_glyph_name(std::string_view name);

}  // namespace pdf_compliance::check
