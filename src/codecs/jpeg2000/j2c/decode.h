#pragma once

#include "base/support/functional.h"
#include "codecs/jpeg2000/component_data.h"
#include "codecs/jpeg2000/j2c/header.h"

namespace tavorine_jpeg2000::j2c {

// Takes a part of the header's output rectangle, with a plane of that size for each component. It
// may change and reorder the planes, but not their number.
using AreaSink = support::FunctionRef<Result<>(const IntRect&, std::span<ComponentData>)>;

// Delivers the image tile by tile, leaving out those that are missing; or all at once, if its
// components differ in sub-sampling. `codestream` starts after the main header. `memory` bounds the
// bytes in use at a time, counting `sink_planes` further planes that the sink makes.
Result<> decode(Bytes codestream, const Header& header, size_t memory, size_t sink_planes,
                AreaSink sink);

}  // namespace tavorine_jpeg2000::j2c
