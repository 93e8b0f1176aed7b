#pragma once

#include <cstddef>
#include <cstdint>

namespace raster {

enum class SampleFormat : uint8_t {
  Bit1,  // most significant bit first; a set bit stands for 255
  Gray8,
  Rgb8,
};

// In pixels. Beyond it a sample is meant to be seen: a module of a bar code, a cell of a heat map.
inline constexpr double kMaxBlendedSample = 3;

// Borrowed samples, in rows from the top. Neither size is 0.
struct Plane {
  const uint8_t* data = nullptr;
  size_t stride = 0;
  int width = 0;
  int height = 0;
  SampleFormat format = SampleFormat::Gray8;
  // Whether samples blend into each other even where one is larger than `kMaxBlendedSample`.
  bool is_smooth = false;

  const uint8_t* row(int y) const { return data + y * stride; }
  size_t size_bytes() const { return stride * height; }
};

}  // namespace raster
