// What a canvas records for its bands to replay. The canvas owns all that is pointed to.
#pragma once

#include <variant>
#include <vector>

#include "base/raster/mask.h"
#include "base/raster/outline/shape.h"
#include "base/raster/paint.h"

namespace raster {

// A shape, intersected with the clip around it.
struct Clip {
  const Clip* outer = nullptr;
  Shape shape;
  std::vector<Edge> outline;  // what a polygon borrows
  // Nothing shows outside `bounds`, and everything inside `clear`.
  Area bounds;
  Area clear;
  bool is_in_force = true;
};

struct Draw {
  Shape shape;
  Pixel color = kTransparent;
  const Shader* shader = nullptr;  // replaces the colour
  const Clip* clip = nullptr;      // null if the command's bounds are all the clipping it needs
  const Mask* mask = nullptr;
};

struct BeginLayer {
  // Whether the layer starts as a copy of what lies behind it, not transparent.
  bool has_backdrop = false;
};

struct EndLayer {
  uint8_t opacity;
  BlendMode blend_mode;
  const Mask* mask;
  bool has_backdrop;
};

struct Command {
  // The only pixels that it may change. Both ends of a layer have the same, which hold those of
  // all commands between them.
  Area bounds;
  std::variant<Draw, BeginLayer, EndLayer> action;
};

}  // namespace raster
