// Everything in which reading a CFF font for drawing differs from reading it for validation.
#pragma once

namespace pdf_font::font::cff {

struct DrawingPolicy {
  using Number = float;
  static constexpr bool kAcceptsCharsetOvershoot = true;
  static constexpr bool kPrefersOwnStrings = true;
  static constexpr bool kMeasuresCidKeyedGlyphs = false;
  // Reserved operators, dotsection and div.
  static constexpr bool kAcceptsLegacyOperators = true;
  // A path operator that fails on an empty stack ends the glyph instead.
  static constexpr bool kEndsOnMissingOperands = true;
};

struct ValidationPolicy {
  using Number = double;
  static constexpr bool kAcceptsCharsetOvershoot = false;
  static constexpr bool kPrefersOwnStrings = false;
  static constexpr bool kMeasuresCidKeyedGlyphs = true;
  static constexpr bool kAcceptsLegacyOperators = false;
  static constexpr bool kEndsOnMissingOperands = false;
};

}  // namespace pdf_font::font::cff
