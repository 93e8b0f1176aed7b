// What the channels of the output mean.
#pragma once

#include "codecs/jpeg2000/jp2/boxes.h"

namespace tavorine_jpeg2000 {

struct ColorSpace {
  enum class Kind : uint8_t { Gray, RGB, CMYK, Unknown, Icc };
  using enum Kind;

  Kind kind = Gray;
  uint16_t num_channels = 1;
  ByteVector profile;  // of Icc
};

enum class Alpha : uint8_t {
  None,
  Declared,
  // No box says so, but there is one component more than the colour space has channels.
  Guessed,
};

struct PixelFormat {
  size_t channels() const { return color_space.num_channels + (alpha == Alpha::None ? 0 : 1); }

  ColorSpace color_space;
  Alpha alpha = Alpha::None;
};

Result<PixelFormat> resolve_alpha_and_color_space(const ImageBoxes& boxes, size_t component_count,
                                                  const DecodeSettings& settings);

}  // namespace tavorine_jpeg2000
