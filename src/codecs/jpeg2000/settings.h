#pragma once

#include <cstdint>
#include <optional>

namespace tavorine_jpeg2000 {

struct DecodeSettings {
  struct Size {
    uint32_t width = 0;
    uint32_t height = 0;
  };

  // The size at which the image will be drawn. The finest wavelet levels are left out for as long
  // as the result stays at least this large.
  std::optional<Size> target_resolution;
  // Without it, the indices of a palette image come out as grey samples.
  bool resolve_palette_indices = false;
  // Refuse damage, where the default is to return what can be decoded.
  bool strict = false;
};

}  // namespace tavorine_jpeg2000
