// Reading CMaps: from a stream's bytes, or by name. Safe to call from any thread.
#pragma once

#include <functional>

#include "base/support/bytes.h"
#include "fonts/pdf-font/cmap/bcmap/embedded.h"
#include "fonts/pdf-font/cmap/cmap.h"

namespace pdf_font::cmap {

// Gives the bytes of a named CMap, text or binary, which must last until the parse ends.
using CMapResolver = std::function<std::optional<support::Bytes>(CMapName)>;

inline constexpr unsigned kMaxChainLength = 16;

// A CMap or ToUnicode stream, in PostScript syntax or in the binary form of the built-in
// collection. Null if it is malformed or its parent cannot be loaded. `depth` counts the CMaps
// that are waiting for this one as their ancestor. A `parent` named outside the data, as by a
// stream's dictionary, holds over one that PostScript names.
SharedCMap parse_inner(support::Bytes data, const CMapResolver& resolver = load_embedded,
                       unsigned depth = 0, SharedCMap parent = nullptr);

// The CMap of a name, or null. When the resolver is `load_embedded` itself, each CMap is parsed
// once per process, and Identity-H and Identity-V leave the collection packed.
SharedCMap load(CMapName name, const CMapResolver& resolver = load_embedded, unsigned depth = 0);

}  // namespace pdf_font::cmap
