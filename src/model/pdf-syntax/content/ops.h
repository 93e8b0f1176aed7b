// The operators of a content stream (ISO 32000-1, annex A), one struct each, with the operands in
// the order in which they are written.
//
// Names are string views and strings are byte spans, both decoded. Like every span and pointer
// here they hold until the iterator reads its next instruction.
#pragma once

#include <concepts>
#include <optional>
#include <span>
#include <string_view>
#include <variant>

#include "base/geometry/affine.h"
#include "model/pdf-syntax/content/operand.h"

namespace pdf_syntax {

class Stream;

namespace content {
namespace ops {

using geometry::Affine;
using geometry::Point;
using Numbers = std::span<const double>;

// clang-format off

// Compatibility sections
struct BeginCompatibility {};                                                  // BX
struct EndCompatibility {};                                                    // EX

// Graphics state
struct SaveState {};                                                           // q
struct RestoreState {};                                                        // Q
struct Transform { Affine matrix; };                                           // cm
struct LineWidth { double width; };                                            // w
struct LineCap { double style; };                                              // J
struct LineJoin { double style; };                                             // j
struct MiterLimit { double limit; };                                           // M
// The lengths end at the first element that is not a number.
struct DashPattern { Numbers lengths; double phase; };                         // d
struct RenderingIntent { std::string_view name; };                             // ri
struct FlatnessTolerance { double flatness; };                                 // i
struct SetGraphicsState { std::string_view name; };                            // gs

// Path construction
struct MoveTo { Point point; };                                                // m
struct LineTo { Point point; };                                                // l
struct CubicTo { Point control1, control2, end; };                             // c
struct CubicStartTo { Point control2, end; };                                  // v
struct CubicEndTo { Point control1, end; };                                    // y
struct ClosePath {};                                                           // h
struct RectPath { double x, y, width, height; };                               // re

// Path painting and clipping
struct StrokePath {};                                                          // S
struct CloseAndStrokePath {};                                                  // s
struct FillPathNonZero {};                                                     // f
struct FillPathNonZeroCompatibility {};                                        // F
struct FillPathEvenOdd {};                                                     // f*
struct FillAndStrokeNonZero {};                                                // B
struct FillAndStrokeEvenOdd {};                                                // B*
struct CloseFillAndStrokeNonZero {};                                           // b
struct CloseFillAndStrokeEvenOdd {};                                           // b*
struct EndPath {};                                                             // n
struct ClipNonZero {};                                                         // W
struct ClipEvenOdd {};                                                         // W*

// Colour
using PatternName = std::optional<std::string_view>;
struct ColorSpaceStroke { std::string_view name; };                            // CS
struct ColorSpaceNonStroke { std::string_view name; };                         // cs
struct StrokeColor { Numbers components; };                                    // SC
struct StrokeColorNamed { Numbers components; PatternName pattern; };          // SCN
struct NonStrokeColor { Numbers components; };                                 // sc
struct NonStrokeColorNamed { Numbers components; PatternName pattern; };       // scn
struct StrokeColorDeviceGray { double gray; };                                 // G
struct NonStrokeColorDeviceGray { double gray; };                              // g
struct StrokeColorDeviceRgb { double red, green, blue; };                      // RG
struct NonStrokeColorDeviceRgb { double red, green, blue; };                   // rg
struct StrokeColorCmyk { double cyan, magenta, yellow, black; };               // K
struct NonStrokeColorCmyk { double cyan, magenta, yellow, black; };            // k

// Shadings, external objects and images
struct Shading { std::string_view name; };                                     // sh
struct XObject { std::string_view name; };                                     // Do
// Never null. A copy of the stream borrows only the content.
struct InlineImage { const Stream* stream; };                                  // BI

// Text state
struct CharacterSpacing { double spacing; };                                   // Tc
struct WordSpacing { double spacing; };                                        // Tw
struct HorizontalScaling { double percent; };                                  // Tz
struct TextLeading { double leading; };                                        // TL
struct TextFont { std::string_view name; double size; };                       // Tf
struct TextRenderingMode { double mode; };                                     // Tr
struct TextRise { double rise; };                                              // Ts

// Text objects, positioning and showing
struct BeginText {};                                                           // BT
struct EndText {};                                                             // ET
struct NextLine { Point offset; };                                             // Td
struct NextLineAndSetLeading { Point offset; };                                // TD
struct SetTextMatrix { Affine matrix; };                                       // Tm
struct NextLineUsingLeading {};                                                // T*
struct ShowText { support::Bytes text; };                                      // Tj
struct NextLineAndShowText { support::Bytes text; };                           // '
struct ShowTextWithParameters {                                                // "
  double word_spacing, character_spacing;
  support::Bytes text;
};
// Strings and adjustments, and whatever else the array holds.
struct ShowTexts { std::span<const Operand> elements; };                       // TJ

// Type 3 glyphs
struct ColorGlyph { Point advance; };                                          // d0
struct ShapeGlyph { Point advance, lower_left, upper_right; };                 // d1

// Marked content. The properties are never null, and may be of any kind.
struct MarkedContentPoint { std::string_view tag; };                           // MP
struct MarkedContentPointWithProperties {                                      // DP
  std::string_view tag;
  const Operand* properties;
};
struct BeginMarkedContent { std::string_view tag; };                           // BMC
struct BeginMarkedContentWithProperties {                                      // BDC
  std::string_view tag;
  const Operand* properties;
};
struct EndMarkedContent {};                                                    // EMC

// An unknown operator, or one whose operands do not suit it.
struct Fallback { std::string_view name; };

// clang-format on

using Any = std::variant<
    BeginCompatibility, EndCompatibility, SaveState, RestoreState, Transform, LineWidth, LineCap,
    LineJoin, MiterLimit, DashPattern, RenderingIntent, FlatnessTolerance, SetGraphicsState, MoveTo,
    LineTo, CubicTo, CubicStartTo, CubicEndTo, ClosePath, RectPath, StrokePath, CloseAndStrokePath,
    FillPathNonZero, FillPathNonZeroCompatibility, FillPathEvenOdd, FillAndStrokeNonZero,
    FillAndStrokeEvenOdd, CloseFillAndStrokeNonZero, CloseFillAndStrokeEvenOdd, EndPath,
    ClipNonZero, ClipEvenOdd, ColorSpaceStroke, ColorSpaceNonStroke, StrokeColor, StrokeColorNamed,
    NonStrokeColor, NonStrokeColorNamed, StrokeColorDeviceGray, NonStrokeColorDeviceGray,
    StrokeColorDeviceRgb, NonStrokeColorDeviceRgb, StrokeColorCmyk, NonStrokeColorCmyk, Shading,
    XObject, InlineImage, CharacterSpacing, WordSpacing, HorizontalScaling, TextLeading, TextFont,
    TextRenderingMode, TextRise, BeginText, EndText, NextLine, NextLineAndSetLeading, SetTextMatrix,
    NextLineUsingLeading, ShowText, NextLineAndShowText, ShowTextWithParameters, ShowTexts,
    ColorGlyph, ShapeGlyph, MarkedContentPoint, MarkedContentPointWithProperties,
    BeginMarkedContent, BeginMarkedContentWithProperties, EndMarkedContent, Fallback>;

// For an overload that takes several operators.
template <typename Op, typename... Operators>
concept OneOf = (std::same_as<Op, Operators> || ...);

}  // namespace ops

// Made for std::visit, with one overload per operator.
using TypedInstruction = ops::Any;

// Whether `name` is one of the operators above.
bool is_known_operator(std::string_view name);

}  // namespace content
}  // namespace pdf_syntax
