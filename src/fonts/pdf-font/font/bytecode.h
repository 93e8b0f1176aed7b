// What Type 1 and Type 2 charstrings have in common, and the limits that their interpreters keep.
#pragma once

#include <optional>

#include "base/support/binary_reader.h"
#include "base/support/work.h"
#include "fonts/pdf-font/font/outline.h"

namespace pdf_font::font {

// Of subroutine calls and accent components together.
inline constexpr int kMaxNesting = 10;

// The operators and operands of one glyph. Depth alone is no bound: each level can call the next
// often.
class StepCounter {
 public:
  // False once there are too many.
  bool count() {
    work_.add(kWorkPerStep);
    return ++steps_ <= kMaxSteps;
  }

 private:
  static constexpr int kMaxSteps = 200'000;
  static constexpr uint64_t kWorkPerStep = 20;

  int steps_ = 0;
  support::WorkTally work_;
};

// Whether the current charstring or subroutine goes on after an operator.
enum class Flow : bool { Continue, Stop };

// The integer that starts with `first`, 32 to 254. CFF DICTs use this form too.
inline std::optional<int> read_short_integer(uint8_t first, support::BinaryReader& reader) {
  if (first <= 246) return first - 139;
  const auto second = reader.read<uint8_t>();
  if (!second) return std::nullopt;
  if (first <= 250) return (first - 247) * 256 + *second + 108;
  return -(first - 251) * 256 - *second - 108;
}

// Begins a 16-bit integer in Type 2 charstrings and CFF DICTs.
inline constexpr uint8_t kInt16 = 28;

// The two-byte operator 12 n has the number kEscaped + n.
inline constexpr uint16_t kEscaped = 1200;

template <typename Operator>
Result<Operator> read_operator(uint8_t first, support::BinaryReader& reader) {
  if (first != 12) return static_cast<Operator>(first);
  const auto second = reader.read<uint8_t>();
  if (!second) return fail(OutlineError::UnexpectedEnd);
  return static_cast<Operator>(kEscaped + *second);
}

}  // namespace pdf_font::font
