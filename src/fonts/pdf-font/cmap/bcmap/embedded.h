#pragma once

#include <optional>

#include "base/support/bytes.h"
#include "fonts/pdf-font/cmap/name.h"

namespace pdf_font::cmap {

// The binary form of a predefined CMap, valid as long as the process. The first call unpacks the
// built-in collection, and throws if that is damaged. Safe to call from any thread.
std::optional<support::Bytes> load_embedded(CMapName name);

}  // namespace pdf_font::cmap
