// What the charstring interpreters draw into, and how they fail.
#pragma once

#include <array>
#include <cstdint>

#include "base/support/result.h"

namespace pdf_font {

// Receives a glyph in absolute design units, before the font matrix. An interpreter borrows it for
// one glyph. A damaged glyph may send segments before its first move, or stop half-way.
class OutlineBuilder {
 public:
  virtual ~OutlineBuilder() = default;

  virtual void move_to(float x, float y) = 0;
  virtual void line_to(float x, float y) = 0;
  virtual void quad_to(float x1, float y1, float x, float y) = 0;
  virtual void curve_to(float x1, float y1, float x2, float y2, float x, float y) = 0;
  virtual void close() = 0;
};

class DummyOutline final : public OutlineBuilder {
 public:
  void move_to(float, float) override {}
  void line_to(float, float) override {}
  void quad_to(float, float, float, float) override {}
  void curve_to(float, float, float, float, float, float) override {}
  void close() override {}
};

enum class OutlineError : uint8_t {
  GlyphNotFound,
  UnexpectedEnd,  // an operand or a two-byte operator is cut off
  EmptyOutline,   // a sound glyph that draws nothing, such as the space
  ReservedOperator,
  BadOperator,
  NoEndchar,
  TrailingData,
  NestingTooDeep,  // also a glyph whose subroutines make it run for too long
  StackFull,
  BadOperandCount,
  BoundsTooLarge,
  NoCurrentPoint,
  SubroutineOutOfRange,
  SubroutinesMissing,
  BadAccentGlyph,
};

template <typename T = void>
using Result = support::Result<T, OutlineError>;
using support::fail;

// [a b c d e f], from design units to text space.
using FontMatrix = std::array<float, 6>;
inline constexpr FontMatrix kDefaultFontMatrix = {0.001f, 0, 0, 0.001f, 0, 0};

// The box around a glyph's points, control points included, in design units.
struct GlyphBounds {
  int16_t x_min = 0;
  int16_t y_min = 0;
  int16_t x_max = 0;
  int16_t y_max = 0;

  friend bool operator==(const GlyphBounds&, const GlyphBounds&) = default;
};

}  // namespace pdf_font
