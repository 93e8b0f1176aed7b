#pragma once

#include <memory>
#include <span>
#include <variant>

#include "base/raster/pixel.h"

namespace raster {

// A colour for every pixel of the canvas. It is asked only for the pixels that get painted, from
// several threads at once, and possibly long after the call that used it.
class Shader {
 public:
  virtual ~Shader() = default;

  // The pixels of row `y` from `x` on.
  virtual void shade(int x, int y, std::span<Pixel> out) const = 0;
  virtual bool is_opaque() const { return false; }
  // Roughly the memory that it keeps alive.
  virtual size_t held_bytes() const = 0;
};

using Paint = std::variant<Pixel, std::shared_ptr<const Shader>>;

}  // namespace raster
