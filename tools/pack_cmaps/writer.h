#pragma once

#include <span>

#include "base/support/bytes.h"
#include "source.h"

namespace pack_cmaps {

// The collection that fonts/pdf-font/cmap/bcmap/format.h describes, not yet compressed. Throws on
// anything that the format cannot hold.
support::ByteVector write_collection(std::span<const Source> sources);

}  // namespace pack_cmaps
