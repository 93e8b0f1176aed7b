// Bounds that a caller may set on the work for one document, and the errors for crossing them.
#pragma once

#include <cstdint>
#include <string>
#include <variant>

namespace pdf_engine::limits {

struct ProcessingLimits {
  uint64_t max_file_bytes;  // for the caller to test before it opens the file
  uint64_t max_stream_bytes;
  uint64_t max_operators;
  uint64_t max_image_pixels;
  uint32_t max_object_depth;
};

struct FileTooLarge {
  uint64_t actual_bytes;
  uint64_t limit_bytes;
};
struct StreamTooLarge {
  uint64_t actual_bytes;
  uint64_t limit_bytes;
};
struct ImageTooLarge {
  uint64_t width;
  uint64_t height;
  uint64_t pixels;
  uint64_t limit_pixels;
};
struct ObjectDepthExceeded {
  uint32_t depth;
  uint32_t limit;
};
struct TooManyOperators {
  uint64_t count;
  uint64_t limit;
};
struct XfaNestingTooDeep {
  uint32_t depth;
  uint32_t limit;
};
struct FormCalcRecursionTooDeep {
  uint32_t depth;
  uint32_t limit;
};

using LimitError = std::variant<FileTooLarge, StreamTooLarge, ImageTooLarge, ObjectDepthExceeded,
                                TooManyOperators, XfaNestingTooDeep, FormCalcRecursionTooDeep>;

std::string message(const LimitError& error);

}  // namespace pdf_engine::limits
