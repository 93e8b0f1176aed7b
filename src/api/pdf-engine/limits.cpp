/*
 * Words a crossed limit as one line with the value reached and the bound. message visits the
 * variant, and the type it holds selects the describe overload, so each alternative of LimitError
 * needs one. Byte and pixel totals are scaled to whole units, while depths and counts print as
 * they are.
 */
#include "api/pdf-engine/limits.h"

#include <fmt/core.h>

namespace pdf_engine::limits {
namespace {

// Integer division by this rounds down: 5,767,168 bytes, which is 5.5 times 1 << 20, print as 5
// MB.
constexpr uint64_t kMegabyte = 1 << 20;
constexpr uint64_t kMegapixel = 1'000'000;

std::string describe(const FileTooLarge& e) {
  return fmt::format("PDF file too large: {} MB (limit: {} MB)", e.actual_bytes / kMegabyte,
                     e.limit_bytes / kMegabyte);
}
std::string describe(const StreamTooLarge& e) {
  return fmt::format("Decompressed stream too large: {} MB (limit: {} MB)",
                     e.actual_bytes / kMegabyte, e.limit_bytes / kMegabyte);
}
std::string describe(const ImageTooLarge& e) {
  // The total comes with the error and is not multiplied out here.
  return fmt::format("Image too large: {}×{} ({} MP, limit: {} MP)", e.width, e.height,
                     e.pixels / kMegapixel, e.limit_pixels / kMegapixel);
}
std::string describe(const ObjectDepthExceeded& e) {
  return fmt::format("Object reference depth exceeded: {} (limit: {})", e.depth, e.limit);
}
std::string describe(const TooManyOperators& e) {
  return fmt::format("Content stream has too many operators: {} (limit: {})", e.count, e.limit);
}
std::string describe(const XfaNestingTooDeep& e) {
  return fmt::format("XFA template nesting too deep: {} (limit: {})", e.depth, e.limit);
}
std::string describe(const FormCalcRecursionTooDeep& e) {
  return fmt::format("FormCalc recursion too deep: {} (limit: {})", e.depth, e.limit);
}

}  // namespace

std::string message(const LimitError& error) {
  return std::visit([](const auto& kind) { return describe(kind); }, error);
}

}  // namespace pdf_engine::limits
