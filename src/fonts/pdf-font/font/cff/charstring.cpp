/*
 * Interprets Type 2 charstrings, either to draw a glyph and measure its box or to find its width
 * alone. `run` reads bytes, pushes numbers onto the stack and gives operators to `execute`;
 * subroutines and accent components re-enter `run` one level deeper and share the stack, the pen
 * and the step counter. The first operator that takes operands from the bottom of the stack may
 * find the width there, so every such operator checks for one too many. The policy decides the
 * number type and how lenient the run is, and the sink decides whether it may stop at the width.
 */
#include "fonts/pdf-font/font/cff/charstring.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/support/checked.h"
#include "base/support/log.h"
#include "fonts/pdf-font/font/argstack.h"
#include "fonts/pdf-font/font/bytecode.h"
#include "fonts/pdf-font/font/cff/policy.h"
#include "fonts/pdf-font/font/pen.h"

namespace pdf_font::font::cff {
namespace {

using support::BinaryReader;
using support::Bytes;
using enum OutlineError;

enum class Operator : uint16_t {
  HStem = 1,
  VStem = 3,
  VMoveTo = 4,
  RLineTo = 5,
  HLineTo = 6,
  VLineTo = 7,
  RRCurveTo = 8,
  CallSubr = 10,
  Return = 11,
  EndChar = 14,
  HStemHm = 18,
  HintMask = 19,
  CntrMask = 20,
  RMoveTo = 21,
  HMoveTo = 22,
  VStemHm = 23,
  RCurveLine = 24,
  RLineCurve = 25,
  VVCurveTo = 26,
  HHCurveTo = 27,
  CallGSubr = 29,
  VHCurveTo = 30,
  HVCurveTo = 31,
  DotSection = kEscaped + 0,
  Div = kEscaped + 12,
  HFlex = kEscaped + 34,
  Flex = kEscaped + 35,
  HFlex1 = kEscaped + 36,
  Flex1 = kEscaped + 37,
};
using enum Operator;

constexpr uint8_t kFixed = 255;

// Whether an operator that draws segments can take so many operands.
constexpr bool accepts(Operator op, size_t count) {
  // These counts are what lets `draw` index its operands without further checks. The 1 in `count %
  // 4 <= 1` is the optional leading operand, so 5 is one curve with it. The alternating curves
  // have only a minimum here, since the pen reports the rest as a result.
  switch (op) {
    case RLineTo: return count % 2 == 0;
    case HLineTo:
    case VLineTo: return count >= 1;
    case RRCurveTo: return count % 6 == 0;
    case HHCurveTo:
    case VVCurveTo: return count % 4 <= 1;
    case HVCurveTo:
    case VHCurveTo: return count >= 4;
    case RCurveLine: return count >= 8 && count % 6 == 2;
    case RLineCurve: return count >= 8 && count % 2 == 0;
    case Flex: return count == 13;
    case HFlex: return count == 7;
    case HFlex1: return count == 9;
    case Flex1: return count == 11;
    default: return false;
  }
}

// Truncated toward zero; nothing if T cannot hold the result.
template <typename T, typename Number>
std::optional<T> truncate(Number value) {
  // NaN has no integer value, so it must be sorted out before the cast.
  if (std::isnan(value)) return std::nullopt;
  return support::checked_cast<T>(support::saturate_cast<int64_t>(value));
}

// Charstrings store subroutine numbers less this bias, so that short negative numbers are of use
// too: with 200 subroutines, the operand -107 calls number 0.
int subroutine_bias(uint32_t count) {
  if (count < 1240) return 107;
  return count < 33900 ? 1131 : 32768;
}

// Passes a glyph on, and measures the box around its points.
class BoundingSink {
 public:
  explicit BoundingSink(OutlineBuilder& sink) : sink_(sink) {}

  void move_to(float x, float y) {
    include(x, y);
    sink_.move_to(x, y);
  }
  void line_to(float x, float y) {
    include(x, y);
    sink_.line_to(x, y);
  }
  void curve_to(float x1, float y1, float x2, float y2, float x, float y) {
    // Control points count as well, so the box can be larger than the curve itself.
    include(x1, y1);
    include(x2, y2);
    include(x, y);
    sink_.curve_to(x1, y1, x2, y2, x, y);
  }
  void close() { sink_.close(); }

  Result<GlyphBounds> bounds() const {
    // The box starts out inverted and stays so until a point is included; a glyph that draws
    // nothing, such as a space, ends up here.
    if (x_min_ > x_max_ && y_min_ > y_max_) return fail(EmptyOutline);
    // Fractions are cut off toward zero, so -10.5 becomes -10, and a value such as 40000 does not
    // fit and fails the glyph.
    const auto x_min = truncate<int16_t>(x_min_);
    const auto y_min = truncate<int16_t>(y_min_);
    const auto x_max = truncate<int16_t>(x_max_);
    const auto y_max = truncate<int16_t>(y_max_);
    if (!x_min || !y_min || !x_max || !y_max) return fail(BoundsTooLarge);
    return GlyphBounds{*x_min, *y_min, *x_max, *y_max};
  }

 private:
  static constexpr float kLargest = std::numeric_limits<float>::max();

  // In this order of arguments, NaN loses.
  void include(float x, float y) {
    x_min_ = std::min(x_min_, x);
    y_min_ = std::min(y_min_, y);
    x_max_ = std::max(x_max_, x);
    y_max_ = std::max(y_max_, y);
  }

  OutlineBuilder& sink_;
  float x_min_ = kLargest;
  float y_min_ = kLargest;
  float x_max_ = -kLargest;
  float y_max_ = -kLargest;
};

// One run over one glyph. A run into a DummyOutline stops as soon as the width is known.
template <typename Policy, typename Sink>
class Interpreter {
 public:
  using Number = typename Policy::Number;

  Interpreter(const Program& program, const PrivateData* private_data, Sink& sink)
      : program_(program), private_data_(private_data), pen_(sink) {}

  Result<> run(Bytes charstring, int depth = 0) {
    BinaryReader reader(charstring);
    while (const auto first = reader.read<uint8_t>()) {
      // The counter is a member, so nested calls add to the same total and cannot start afresh.
      if (!steps_.count()) return fail(NestingTooDeep);
      // 28 lies among the operators but begins a number; every byte from 32 on does too.
      if (*first >= 32 || *first == kInt16) {
        TRY(push_number(*first, reader));
        continue;
      }
      TRY_ASSIGN(const auto op, read_operator<Operator>(*first, reader));
      TRY_ASSIGN(const Flow flow, execute(op, reader, depth));
      // A stop ends this level only, and the caller goes on behind its call. The width test is
      // repeated at each level, so once the width is known the whole nest unwinds.
      if (flow == Flow::Stop || (kWidthOnly && width_)) break;
    }
    return {};
  }

  void close_contour() {
    // Clears the flag as it closes, so calling it again, as `draw_glyph` does after a finished
    // glyph, has no effect.
    if (std::exchange(contour_open_, false)) pen_.close();
  }

  bool has_endchar() const { return has_endchar_; }
  // The difference from the nominal width.
  std::optional<Number> width() const { return width_; }

 private:
  using Point = typename Pen<Number, Sink>::Point;
  using Operands = std::span<const Number>;

  static constexpr bool kWidthOnly = std::is_same_v<Sink, DummyOutline>;

  Result<> push_number(uint8_t first, BinaryReader& reader) {
    std::optional<int32_t> value;
    if (first == kFixed) {
      // A 16.16 fixed-point number: 00 01 80 00 is 98304, and 98304 / 65536 = 1.5.
      value = reader.read<int32_t>();
      if (value) return stack_.push(static_cast<Number>(*value) / 65536);
    } else {
      value = first == kInt16 ? std::optional<int>(reader.read<int16_t>())
                              : read_short_integer(first, reader);
      if (value) return stack_.push(static_cast<Number>(*value));
    }
    return fail(UnexpectedEnd);
  }

  Result<Flow> execute(Operator op, BinaryReader& reader, int depth) {
    switch (op) {
      case HStem:
      case VStem:
      case HStemHm:
      case VStemHm: declare_stems(); return Flow::Continue;
      case HintMask:
      case CntrMask:
        // Operands in front of a mask declare stems without an operator of their own. They must be
        // counted first, because the mask has one bit for each stem: 3 stems and 12 operands make
        // 9, so 2 bytes are skipped. One byte too few, and the rest of the mask would be run as
        // operators.
        declare_stems();
        return reader.skip(support::ceil_div(stems_, 8)) ? Flow::Continue : Flow::Stop;
      case RMoveTo:
      case HMoveTo:
      case VMoveTo: return finish_path_operator(move(op));
      case RLineTo:
      case HLineTo:
      case VLineTo:
      case RRCurveTo:
      case HHCurveTo:
      case VVCurveTo:
      case HVCurveTo:
      case VHCurveTo:
      case RCurveLine:
      case RLineCurve:
      case Flex:
      case HFlex:
      case HFlex1:
      case Flex1: return finish_path_operator(draw(op, stack_.values()));
      case CallSubr:
      case CallGSubr:
        TRY(call(op, depth));
        // If the subroutine ended the glyph, nothing may follow the call either, and this level
        // stops too. After an accent the flag may come from an earlier component, so it no longer
        // tells whether this call ended anything.
        return has_endchar_ && !has_seac_ ? expect_end(reader) : Flow::Continue;
      case Return: return Flow::Stop;
      case EndChar: TRY(end_char(depth)); return expect_end(reader);
      default: TRY(execute_legacy(op)); return Flow::Continue;
    }
  }

  Result<> execute_legacy(Operator op) {
    // One-byte operators lie below 1200, so what gets here from that range has no meaning in the
    // enum.
    const bool is_reserved = op < DotSection;
    if (!Policy::kAcceptsLegacyOperators) return fail(is_reserved ? ReservedOperator : BadOperator);
    if (is_reserved) {
      LOG_WARN("encountered reserved operator {}", static_cast<int>(op));
    } else if (op == Div) {
      // The stack is not cleared here, because the quotient is an operand for the next operator.
      return stack_.divide();
    } else if (op != DotSection) {
      return fail(BadOperator);
    }
    return {};
  }

  static Result<Flow> expect_end(const BinaryReader& reader) {
    if (!reader.at_end()) return fail(TrailingData);
    return Flow::Stop;
  }

  // For an operator that found one operand more than it needs.
  void take_width() {
    // The width lies at the bottom of the stack. Only the first such operand counts, and none from
    // the components of an accent, whose widths are not that of the glyph. It stays on the stack,
    // so callers take their own operands from the top.
    if (!has_width_operand_ && !has_seac_) width_ = stack_[0];
    has_width_operand_ = true;
  }

  void declare_stems() {
    // Stems come in pairs, so an odd operand is the width: 5 operands are a width and 2 stems.
    if (stack_.size() % 2 == 1) take_width();
    stems_ += stack_.size() / 2;
    stack_.clear();
  }

  Result<Flow> finish_path_operator(Result<> outcome) {
    if (outcome) [[likely]] {
      stack_.clear();
      return Flow::Continue;
    }
    // Under a lenient policy, a path operator that fails with nothing on the stack ends the glyph
    // as `endchar` would. With operands present, the error stands.
    if (!Policy::kEndsOnMissingOperands || !stack_.empty()) return fail(outcome.error());
    close_contour();
    has_endchar_ = true;
    return Flow::Stop;
  }

  Result<> move(Operator op) {
    const size_t needed = op == RMoveTo ? 2 : 1;
    // One operand more than needed is the width: `100 20 30 rmoveto` has the width 100 and moves
    // by (20, 30).
    if (stack_.size() == needed + 1) {
      take_width();
    } else if (stack_.size() != needed) {
      return fail(BadOperandCount);
    }
    const Operands d = stack_.values().last(needed);
    // A move ends the contour before it, as charstrings have no operator for closing a path.
    close_contour();
    contour_open_ = has_move_ = true;
    // With a single operand, front and back are the same, and the other coordinate is 0.
    pen_.move_by({op == VMoveTo ? 0 : d.front(), op == HMoveTo ? 0 : d.back()});
    return {};
  }

  Result<> draw(Operator op, Operands d) {
    if (!has_move_) return fail(NoCurrentPoint);
    if (!accepts(op, d.size())) return fail(BadOperandCount);
    switch (op) {
      case RLineTo: pen_.lines(d); break;
      case HLineTo: pen_.alternating_lines(Axis::Horizontal, d); break;
      case VLineTo: pen_.alternating_lines(Axis::Vertical, d); break;
      case RRCurveTo:
      // The 13th operand of flex is its flex depth, which has no part in the outline.
      case Flex: pen_.curves(d); break;
      case HHCurveTo: draw_parallel_curves(Axis::Horizontal, d); break;
      case VVCurveTo: draw_parallel_curves(Axis::Vertical, d); break;
      case HVCurveTo: return pen_.alternating_curves(Axis::Horizontal, d);
      case VHCurveTo: return pen_.alternating_curves(Axis::Vertical, d);
      case RCurveLine:
        // Counts on `curves` to use complete groups of six and leave the last two operands to the
        // line: 8 operands are one curve and one line.
        pen_.curves(d);
        pen_.lines(d.last(2));
        break;
      case RLineCurve:
        // The last six are the curve and all before them are lines, so 10 operands make 2 lines
        // and a curve.
        pen_.lines(d.first(d.size() - 6));
        pen_.curves(d.last(6));
        break;
      case HFlex:
        // Writes out the deltas that hflex leaves implied: the curves meet on a level tangent, and
        // -d[2] takes the second one back to the height of the start.
        draw_level_flex({d[0], 0, d[1], d[2], d[3], 0, d[4], 0, d[5], -d[2], d[6]});
        break;
      case HFlex1:
        draw_level_flex({d[0], d[1], d[2], d[3], d[4], 0, d[5], 0, d[6], d[7], d[8]});
        break;
      default: draw_flex1(d); break;
    }
    return {};
  }

  // Curves that start and end along `axis`, but for an odd operand that turns the first aside.
  void draw_parallel_curves(Axis axis, Operands d) {
    if (d.size() % 2 == 1) {
      // Moves the pen without drawing. The sink still has the true starting point, so the shift
      // only affects the first control point and what follows from it.
      pen_.set_position(pen_.position() + pen_.along(across(axis), d[0]));
      d = d.subspan(1);
    }
    for (; !d.empty(); d = d.subspan(4)) {
      pen_.curve_by(pen_.along(axis, d[0]), {d[1], d[2]}, pen_.along(axis, d[3]));
    }
  }

  // Two curves whose last delta runs along `axis`, back to the line on which they started.
  void draw_returning_flex(Axis axis, Operands d) {
    // Must be read before the first curve moves the pen, since one coordinate of the final point
    // is copied from it.
    const Point start = pen_.position();
    pen_.curves(d.first(6));
    const Point first = pen_.position() + Point{d[6], d[7]};
    const Point second = first + Point{d[8], d[9]};
    pen_.curve_to(first, second,
                  axis == Axis::Horizontal ? Point{second.x + d[10], start.y}
                                           : Point{start.x, second.y + d[10]});
  }

  void draw_level_flex(const std::array<Number, 11>& d) {
    draw_returning_flex(Axis::Horizontal, d);
  }

  void draw_flex1(Operands d) {
    // Sums the first five deltas. The larger distance tells the direction of the flex and thus
    // what the last operand means: with dx = 50 and dy = 3 it is a horizontal step, and y returns
    // to its start. A tie counts as vertical.
    const Number dx = d[0] + d[2] + d[4] + d[6] + d[8];
    const Number dy = d[1] + d[3] + d[5] + d[7] + d[9];
    draw_returning_flex(std::abs(dx) > std::abs(dy) ? Axis::Horizontal : Axis::Vertical, d);
  }

  Result<> call(Operator op, int depth) {
    // Popping an empty stack gives 0, which would call some subroutine instead of failing.
    if (stack_.empty()) return fail(BadOperandCount);
    if (depth == kMaxNesting) return fail(NestingTooDeep);
    if (op == CallSubr && (private_data_ == nullptr || !private_data_->subrs)) {
      return fail(SubroutinesMissing);
    }
    const Index& subrs = op == CallSubr ? *private_data_->subrs : program_.global_subrs();
    const auto number = truncate<int32_t>(stack_.pop());
    // Added in 64 bits, so that no operand can overflow; a negative sum fails the cast and is
    // reported as out of range.
    const auto index =
        number ? support::checked_cast<uint32_t>(int64_t{*number} + subroutine_bias(subrs.size()))
               : std::nullopt;
    const auto subroutine = index ? subrs.get(*index) : std::nullopt;
    if (!subroutine) return fail(SubroutineOutOfRange);
    // The remaining operands stay on the stack, where the subroutine finds them.
    return run(*subroutine, depth + 1);
  }

  Result<> end_char(int depth) {
    const size_t count = stack_.size();
    // No operands are needed, or four for an accent, so 1 or 5 means that a width comes first,
    // unless one was already found.
    const bool has_width = !has_width_operand_ && (count == 1 || count == 5);
    if (has_width) take_width();
    if (count == (has_width ? 5 : 4)) TRY(compose_accent(stack_.values().last(4), depth));
    close_contour();
    has_endchar_ = true;
    return {};
  }

  Result<> compose_accent(Operands d, int depth) {
    // The operands are a view into the stack, which running a component clears and overwrites, so
    // everything must be read out before the first one starts. Looking up both glyphs now also
    // means that a bad accent fails before its base is drawn.
    const Point accent_origin{d[0], d[1]};
    TRY_ASSIGN(const Bytes base, find_component(d[2]));
    TRY_ASSIGN(const Bytes accent, find_component(d[3]));
    // Set before the components run, so that `take_width` ignores their widths.
    has_seac_ = true;
    if (depth == kMaxNesting) return fail(NestingTooDeep);
    if (kWidthOnly && width_) return {};
    TRY(run_component(base, depth));
    pen_.set_position(accent_origin);
    return run_component(accent, depth);
  }

  Result<Bytes> find_component(Number operand) const {
    // The code must fit in a byte; a negative, larger or NaN operand finds no glyph.
    const auto code = truncate<uint8_t>(operand);
    const auto glyph = code ? program_.seac_code_to_glyph_id(*code) : std::nullopt;
    const auto charstring = glyph ? program_.char_strings().get(*glyph) : std::nullopt;
    if (!charstring) return fail(BadAccentGlyph);
    return *charstring;
  }

  // A component is a whole glyph, with hints and perhaps a width of its own.
  Result<> run_component(Bytes charstring, int depth) {
    stack_.clear();
    // The masks of a component are sized by its own stems, so counting on from the glyph before
    // would skip too many bytes.
    stems_ = 0;
    has_width_operand_ = false;
    return run(charstring, depth + 1);
  }

  const Program& program_;
  const PrivateData* private_data_;
  Pen<Number, Sink> pen_;
  ArgumentsStack<Number> stack_;
  std::optional<Number> width_;
  size_t stems_ = 0;
  StepCounter steps_;
  // Whether the place of the width has been passed in the current glyph or component. Kept apart
  // from `width_`, which stays empty when a component has one.
  bool has_width_operand_ = false;
  bool has_move_ = false;
  bool contour_open_ = false;
  bool has_endchar_ = false;
  bool has_seac_ = false;
};

}  // namespace

Result<GlyphBounds> draw_glyph(const Program& program, uint16_t glyph, OutlineBuilder& sink) {
  const auto charstring = program.char_strings().get(glyph);
  if (!charstring) return fail(GlyphNotFound);
  BoundingSink bounding(sink);
  Interpreter<DrawingPolicy, BoundingSink> interpreter(program, program.private_data(glyph),
                                                       bounding);
  const Result<> outcome = interpreter.run(*charstring);
  // Done before the outcome is looked at, so the sink gets a closed contour even from a failed
  // glyph, whose partial outline it keeps.
  interpreter.close_contour();
  TRY(outcome);
  if (!interpreter.has_endchar()) return fail(NoEndchar);
  return bounding.bounds();
}

template <typename Policy>
std::optional<uint16_t> measure_glyph(const Program& program, uint16_t glyph) {
  using Number = typename Policy::Number;
  if (program.is_cid_keyed() && !Policy::kMeasuresCidKeyedGlyphs) return std::nullopt;
  const auto charstring = program.char_strings().get(glyph);
  const PrivateData* private_data = program.private_data(glyph);
  if (!charstring || private_data == nullptr) return std::nullopt;

  DummyOutline sink;
  Interpreter<Policy, DummyOutline> interpreter(program, private_data, sink);
  if (!interpreter.run(*charstring)) return std::nullopt;
  // The operand is a difference: a nominal width of 500 and an operand of -20 make 480. Without
  // one, the default width holds as it is.
  const auto own = interpreter.width();
  const Number width = own ? static_cast<Number>(private_data->nominal_width) + *own
                           : static_cast<Number>(private_data->default_width);
  // A negative width or one above 65535 gives nothing instead of wrapping.
  return support::checked_cast<uint16_t>(support::saturate_cast<int32_t>(width));
}

// The template's body is only in this file, so each policy used elsewhere needs a line here, or
// linking fails.
template std::optional<uint16_t> measure_glyph<DrawingPolicy>(const Program&, uint16_t);
template std::optional<uint16_t> measure_glyph<ValidationPolicy>(const Program&, uint16_t);

}  // namespace pdf_font::font::cff
