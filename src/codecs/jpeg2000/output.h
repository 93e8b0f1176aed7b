// From decoded planes to interleaved bytes.
#pragma once

#include "codecs/jpeg2000/color_space.h"
#include "codecs/jpeg2000/component_data.h"

namespace tavorine_jpeg2000 {

// A rectangle of pixels in a borrowed buffer.
struct PixelArea {
  uint8_t* corner = nullptr;
  size_t width = 0;
  size_t height = 0;
  size_t stride = 0;  // in bytes
};

// One channel for each entry of the mapping; at least one.
Result<std::vector<ComponentData>> apply_palette(std::span<const ComponentData> components,
                                                 const PaletteBox& palette,
                                                 std::span<const ComponentMappingEntry> mapping);

// Orders the channels and converts their colours as the boxes say. The pixels always have the given
// format: surplus channels are dropped, a missing colour is 0 and a missing alpha opaque.
Result<> assemble_pixels(std::span<ComponentData> channels, const ImageBoxes& boxes,
                         const PixelFormat& format, const PixelArea& target);

}  // namespace tavorine_jpeg2000
