#pragma once

#include "fonts/pdf-font/cmap/parse.h"

namespace pdf_font::cmap {

// The half of `parse_inner` that reads PostScript syntax (Adobe Technical Note #5014).
SharedCMap parse_text(std::string_view text, const CMapResolver& resolver, unsigned depth,
                      SharedCMap parent);

}  // namespace pdf_font::cmap
