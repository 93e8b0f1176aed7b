#pragma once

#include "fonts/pdf-font/cmap/parse.h"

namespace pdf_font::cmap::bcmap {

// The half of `parse_inner` that reads the binary form, with the built-in collection's codes.
SharedCMap parse(support::Bytes data, const CMapResolver& resolver, unsigned depth);

}  // namespace pdf_font::cmap::bcmap
