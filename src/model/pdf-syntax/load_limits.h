#pragma once

#include <cstdint>
#include <limits>

namespace pdf_syntax {

// Bounds on the work that one document may cause, fixed when it is opened.
struct LoadLimits {
  static constexpr uint32_t kNone = std::numeric_limits<uint32_t>::max();

  uint32_t max_page_tree_depth = kNone;  // kNone stands for the default depth, 256
  uint32_t max_image_pixels = kNone;     // width times height of one decoded image
  uint32_t max_stream_bytes = kNone;     // decoded size of one stream
};

}  // namespace pdf_syntax
