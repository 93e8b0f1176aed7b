// From decoded planes to interleaved bytes.
#pragma once

#include "codecs/jpeg2000/color_space.h"
#include "codecs/jpeg2000/component_data.h"

namespace tavorine_jpeg2000 {

// One channel for each entry of the mapping; at least one.
Result<std::vector<ComponentData>> apply_palette(std::span<const ComponentData> components,
                                                 const PaletteBox& palette,
                                                 std::span<const ComponentMappingEntry> mapping);

// Orders the channels and converts their colours as the boxes say. The pixels always have the given
// format: surplus channels are dropped, a missing colour is 0 and a missing alpha opaque.
Result<ByteVector> assemble_pixels(std::vector<ComponentData> channels, const ImageBoxes& boxes,
                                   const PixelFormat& format);

}  // namespace tavorine_jpeg2000
