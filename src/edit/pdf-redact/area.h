#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "base/geometry/rect.h"

namespace pdf_redact {

struct RedactArea {
  uint32_t page = 0;  // from 1
  // In the page's default user space, with the corners in either order.
  geometry::Rect rect;
  std::array<double, 3> color = {};  // of the box, in DeviceRGB
  std::optional<std::string> label;  // written in white inside the box
};

struct RedactOutcome {
  size_t areas_redacted = 0;
  size_t text_ops_removed = 0;
  size_t pages_affected = 0;
  bool completed = false;
};

}  // namespace pdf_redact
