#pragma once

#include "codecs/jpeg2000/component_data.h"
#include "codecs/jpeg2000/j2c/header.h"

namespace tavorine_jpeg2000::j2c {

// A plane for each component, of the size of the header's output; a missing tile is left at 0.
using DecodedCodestream = std::vector<ComponentData>;

// `codestream` starts after the main header. `working_memory` bounds, in bytes, what is allocated
// for a tile; the caller answers for the size of the planes.
Result<DecodedCodestream> decode(Bytes codestream, const Header& header, size_t working_memory);

}  // namespace tavorine_jpeg2000::j2c
