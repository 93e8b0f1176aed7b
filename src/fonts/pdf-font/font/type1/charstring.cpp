/*
 * Draws or measures one Type 1 glyph by running its charstring on a small stack machine. `run`
 * reads the bytes, pushes numbers and hands operators to `execute`, which draws through the pen or
 * calls `run` again for subroutines and the two parts of an accented glyph. Those nested runs
 * share the operand stack, the pen position, the step counter and the width, so a subroutine sees
 * its caller's operands. An interpreter keeps this state for good and therefore serves a single
 * glyph.
 */
#include "fonts/pdf-font/font/type1/charstring.h"

#include <algorithm>

#include "base/support/checked.h"
#include "base/support/log.h"
#include "fonts/pdf-font/font/argstack.h"
#include "fonts/pdf-font/font/bytecode.h"
#include "fonts/pdf-font/font/pen.h"

namespace pdf_font::font::type1 {
namespace {

using support::BinaryReader;
using support::Bytes;
using support::saturate_cast;
using enum OutlineError;

// Two-byte operators are offset by `kEscaped`, so both kinds fit one enum without clashing. Values
// come straight from font data, so one without an enumerator can turn up and must reach the
// default case in `execute`.
enum class Operator : uint16_t {
  HStem = 1,
  VStem = 3,
  VMoveTo = 4,
  RLineTo = 5,
  HLineTo = 6,
  VLineTo = 7,
  RRCurveTo = 8,
  ClosePath = 9,
  CallSubr = 10,
  Return = 11,
  Hsbw = 13,
  EndChar = 14,
  RMoveTo = 21,
  HMoveTo = 22,
  VHCurveTo = 30,
  HVCurveTo = 31,
  DotSection = kEscaped + 0,
  VStem3 = kEscaped + 1,
  HStem3 = kEscaped + 2,
  Seac = kEscaped + 6,
  Sbw = kEscaped + 7,
  Div = kEscaped + 12,
  CallOtherSubr = kEscaped + 16,
  Pop = kEscaped + 17,
  SetCurrentPoint = kEscaped + 33,
};
using enum Operator;

// This first byte announces a full four-byte integer. The other first bytes from 32 up go to
// `read_short_integer`.
constexpr uint8_t kInt32 = 255;

// The PostScript procedures whose effect is built in.
constexpr int kEndFlex = 0;
constexpr int kStartFlex = 1;
// The number of a blend procedure tells how many results it gives: 14 gives one, 15 two, 16 three
// and 17 four.
constexpr int kFirstBlend = 14;
constexpr int kLastBlend = 17;

[[gnu::cold]] void log_operator(Operator op, const ArgumentsStack<float>& stack) {
  static constexpr std::pair<Operator, std::string_view> kLabels[] = {
      {HStem, "HORIZONTAL_STEM | VERTICAL_STEM"},
      {VStem, "HORIZONTAL_STEM | VERTICAL_STEM"},
      {VMoveTo, "VERTICAL_MOVE_TO"},
      {RLineTo, "LINE_TO"},
      {HLineTo, "HORIZONTAL_LINE_TO"},
      {VLineTo, "VERTICAL_LINE_TO"},
      {RRCurveTo, "CURVE_TO"},
      {ClosePath, "CLOSE_PATH"},
      {CallSubr, "CALL_SUBR"},
      {Return, "RETURN"},
      {Hsbw, "HSBW"},
      {EndChar, "ENDCHAR"},
      {RMoveTo, "MOVE_TO"},
      {HMoveTo, "HORIZONTAL_MOVE_TO"},
      {VHCurveTo, "VH_CURVE_TO"},
      {HVCurveTo, "HV_CURVE_TO"},
      {DotSection, "DOTSECTION"},
      {VStem3, "VSTEM3"},
      {HStem3, "HSTEM3"},
      {Seac, "SEAC"},
      {Sbw, "SBW"},
      {Div, "DIV"},
      {CallOtherSubr, "CALL_OTHER_SUBR"},
      {Pop, "POP"},
      {SetCurrentPoint, "SET_CURRENT_POINT"}};
  // An operator without a label prints nothing here; `execute` reports it.
  for (const auto& [labelled, label] : kLabels) {
    if (labelled == op) LOG_DEBUG("{} ({})", label, stack.dump());
  }
}

void log_unknown_operator(Operator op) {
  const int number = static_cast<int>(op);
  if (number < kEscaped) {
    LOG_WARN("unrecognized charstring op: {}", number);
  } else {
    LOG_ERROR("unknown two-byte operator {}", number - kEscaped);
  }
}

// One run over one glyph. Operators do not check that they have their operands: a missing one is
// whatever its slot held last.
class Interpreter {
 public:
  // Width lets `compose_accent` stop as soon as the width is known. Other glyphs run in full under
  // either goal.
  enum class Goal { Outline, Width };

  Interpreter(const Parameters& font, OutlineBuilder& sink, Goal goal)
      : font_(font), pen_(sink), goal_(goal) {}

  // A charstring that runs out of bytes without endchar or seac is an error, although its segments
  // have reached the sink by then.
  Result<> run_glyph(std::string_view name) {
    const auto charstring = font_.charstrings.find(name);
    if (!charstring) return fail(GlyphNotFound);
    TRY(run(*charstring, 0));
    if (!has_ended_) return fail(NoEndchar);
    return {};
  }

  std::optional<float> width() const { return width_; }

 private:
  using Point = Pen<float>::Point;

  Result<> run(Bytes charstring, int depth) {
    BinaryReader reader(charstring);
    while (const auto first = reader.read<uint8_t>()) {
      // Nested runs draw on the same counter. The depth limit alone would not do, since a few
      // levels of subroutines that each call the next many times multiply into a very long run.
      if (!steps_.count()) return fail(NestingTooDeep);
      if (*first >= 32) {
        const auto value =
            *first == kInt32 ? reader.read<int32_t>() : read_short_integer(*first, reader);
        if (!value) return fail(UnexpectedEnd);
        TRY(stack_.push(static_cast<float>(*value)));
        continue;
      }
      TRY_ASSIGN(const auto op, read_operator<Operator>(*first, reader));
      // Logged before the operator runs, while its operands are still on the stack.
      if (support::log_enabled(support::LogLevel::Debug)) log_operator(op, stack_);
      TRY(execute(op, depth));
      // Bytes behind these operators are not read. A subroutine that merely runs out of bytes goes
      // back to its caller in the same way, without an error.
      if (op == Return || op == EndChar || op == Seac) break;
    }
    return {};
  }

  // The cases that break clear the stack.
  Result<> execute(Operator op, int depth) {
    // The cases that return leave the stack to the operators after them: div leaves its quotient
    // there, and callsubr the arguments of the subroutine.
    switch (op) {
      case HStem:
      case VStem:
      case HStem3:
      case VStem3:
      case DotSection: break;
      // Hsbw counts from the pen position, which is zero at the start of a glyph and the
      // component's origin after `run_component`. Sbw and setcurrentpoint count from `origin_`
      // directly.
      case Hsbw: start_glyph(pen_.position() + Point{stack_[0], 0}, stack_[1]); break;
      case Sbw: start_glyph(origin_ + Point{stack_[0], stack_[1]}, stack_[2]); break;
      case SetCurrentPoint: pen_.set_position(origin_ + Point{stack_[0], stack_[1]}); break;
      case RMoveTo:
      case HMoveTo:
      case VMoveTo:
        // Between the start and the end of a flex, moves only gather points. Drawing them as moves
        // would break the contour.
        if (is_flexing_) return collect_flex_point(op);
        move(op);
        break;
      case RLineTo: pen_.lines(whole_groups(2)); break;
      case HLineTo: pen_.alternating_lines(Axis::Horizontal, stack_.values()); break;
      case VLineTo: pen_.alternating_lines(Axis::Vertical, stack_.values()); break;
      case RRCurveTo: pen_.curves(whole_groups(6)); break;
      case HVCurveTo: TRY(pen_.alternating_curves(Axis::Horizontal, stack_.values())); break;
      case VHCurveTo: TRY(pen_.alternating_curves(Axis::Vertical, stack_.values())); break;
      case ClosePath: pen_.close(); return {};
      case CallSubr: return call(depth);
      case CallOtherSubr: return call_other();
      // With nothing to hand back, the operands stay as they are. The two pops after a flex depend
      // on this, because `end_flex` has already put the end point on the operand stack.
      case Pop: return ps_stack_.empty() ? Result<>() : stack_.push(ps_stack_.pop());
      case Div: return stack_.divide();
      case Seac: return compose_accent(depth);
      case EndChar: has_ended_ = true; return {};
      case Return: return {};
      default: log_unknown_operator(op); return {};
    }
    stack_.clear();
    return {};
  }

  // The operands, with the last group filled up from the slots above them. `size` divides 48.
  std::span<const float> whole_groups(size_t size) const {
    // Rounds up, so that the pen does not drop an incomplete group: 5 operands in groups of 2 give
    // 6 slots, and 7 in groups of 6 give 12.
    return stack_.slots().first(support::ceil_div(stack_.size(), size) * size);
  }

  void start_glyph(Point sidebearing, float width) {
    // The first width wins. An accented glyph sets its own before its components run, so theirs do
    // not replace it.
    if (!width_) width_ = width;
    pen_.set_position(sidebearing);
    sidebearing_x_ = sidebearing.x;
  }

  void move(Operator op) {
    if (op == RMoveTo) return pen_.move_by({stack_[0], stack_[1]});
    pen_.move_by(pen_.along(op == HMoveTo ? Axis::Horizontal : Axis::Vertical, stack_[0]));
  }

  Result<> call(int depth) {
    // The index is on top of the stack; what lies below it is left for the subroutine.
    if (stack_.empty()) return fail(BadOperandCount);
    if (depth == kMaxNesting) return fail(NestingTooDeep);
    const auto found = font_.subroutines.find(saturate_cast<uint32_t>(stack_.pop()));
    if (found == font_.subroutines.end()) return fail(SubroutinesMissing);
    return run(found->second, depth + 1);
  }

  // asb adx ady bchar achar seac
  Result<> compose_accent(int depth) {
    if (stack_.size() != 5) return fail(BadOperandCount);
    // Taken before the base runs, since the base's own hsbw overwrites `sidebearing_x_`. With a
    // sidebearing of 50, asb 30 and adx 200 the origin is 220; an accent whose hsbw adds its
    // sidebearing of 30 then starts at 250, which is 50 + 200.
    const Point accent_origin{sidebearing_x_ + stack_[1] - stack_[0], origin_.y + stack_[2]};
    const auto base = find_component(stack_[3]);
    const auto accent = find_component(stack_[4]);
    stack_.clear();
    // Seac finishes the glyph by itself, so no endchar need follow.
    has_ended_ = true;
    if (depth == kMaxNesting) return fail(NestingTooDeep);

    if (!base) return fail(BadAccentGlyph);
    // The composite's own width is enough. Only when it set none does the base run to supply one.
    if (goal_ == Goal::Width) return width_ ? Result<>() : run(*base, depth + 1);
    // The base is drawn before the accent is checked, so a missing accent fails with the base
    // already in the sink.
    TRY(run_component(*base, origin_, depth));
    if (!accent) return fail(BadAccentGlyph);
    return run_component(*accent, accent_origin, depth);
  }

  std::optional<Bytes> find_component(float code) const {
    const auto name = standard_glyph_name(saturate_cast<uint8_t>(code));
    return name ? font_.charstrings.find(*name) : std::nullopt;
  }

  Result<> run_component(Bytes charstring, Point origin, int depth) {
    origin_ = origin;
    // The pen must move along with `origin_`, because hsbw in the component adds to the pen
    // position.
    pen_.set_position(origin);
    return run(charstring, depth + 1);
  }

  Result<> call_other() {
    // The procedure number is on top, then the argument count, then the arguments.
    const int number = saturate_cast<int>(stack_.pop());
    const int count = saturate_cast<int>(stack_.pop());
    if (number == kStartFlex && count == 0) {
      is_flexing_ = true;
      return {};
    }
    if (number == kEndFlex && count == 3) return end_flex();
    if (number >= kFirstBlend && number <= kLastBlend && font_.weight_vector.size() >= 2) {
      return blend(number - kFirstBlend + 1, count);
    }
    // Any other procedure hands its arguments back, which is all that hint replacement needs.
    LOG_TRACE("ignoring call_other_subr with {}, {}", number, count);
    ps_stack_.clear();
    // Moving the arguments from stack to stack reverses them, and popping them back restores their
    // order. Hint replacement, as in `4 1 3 callothersubr pop callsubr`, thus ends up calling
    // subroutine 4.
    for (int i = 0; i < count && !stack_.empty(); ++i) TRY(ps_stack_.push(stack_.pop()));
    return {};
  }

  // The operands are the first master's values, then for each value the other masters' deltas.
  Result<> blend(size_t results, int count) {
    const std::vector<float>& weights = font_.weight_vector;
    // Without this check the subtraction below could wrap around.
    if (count < 0 || std::cmp_greater(count, stack_.size())) return fail(BadOperandCount);
    const auto operands = stack_.slots().subspan(stack_.size() - count);
    if (results * weights.size() > operands.size()) return fail(BadOperandCount);

    ps_stack_.clear();
    // With weights 0.4 and 0.6, the operands 100 200 10 20 give 100 + 10 * 0.6 = 106 and 200 + 20
    // * 0.6 = 212. Counting down leaves the first result on top, so that the pops put them back in
    // order.
    for (size_t i = results; i-- > 0;) {
      const auto deltas = operands.subspan(results + i * (weights.size() - 1));
      float value = operands[i];
      for (size_t master = 1; master < weights.size(); ++master) {
        value += deltas[master - 1] * weights[master];
      }
      TRY(ps_stack_.push(value));
    }
    // The arguments go only now, after the last read through `operands`.
    for (int i = 0; i < count; ++i) stack_.pop();
    return {};
  }

  // During a flex, each move leaves both its deltas on the stack.
  Result<> collect_flex_point(Operator op) {
    // The other two moves carry one delta and need a zero for the other axis: `12 vmoveto` becomes
    // 0 12, and `12 hmoveto` becomes 12 0.
    if (op == RMoveTo) return {};
    if (op == HMoveTo || stack_.empty()) return stack_.push(0);
    const float dy = stack_.pop();
    TRY(stack_.push(0));
    return stack_.push(dy);
  }

  // Finds a reference point, the six points of two curves, the flex height and the end point.
  Result<> end_flex() {
    std::array<float, 17> d{};
    // The stack gives the last operand first, so the array is filled from its end: seven pairs of
    // deltas, then the height and the two end coordinates.
    std::generate(d.rbegin(), d.rend(), [&] { return stack_.pop(); });
    // The first control point counts from the reference point, which is not drawn. Adding the two
    // makes it count from the start of the curve: (50, 0) and (-40, 5) give (10, 5).
    d[2] += d[0];
    d[3] += d[1];
    for (const size_t start : {2, 8}) {
      for (const float delta : std::span(d).subspan(start, 6)) TRY(stack_.push(delta));
      pen_.curves(whole_groups(6));
      stack_.clear();
    }
    is_flexing_ = false;
    // The end point is left for the setcurrentpoint that follows. The height in `d[14]` goes
    // unused, as a flex is drawn as curves at every size.
    TRY(stack_.push(d[15]));
    return stack_.push(d[16]);
  }

  const Parameters& font_;
  Pen<float> pen_;
  Goal goal_;
  ArgumentsStack<float> stack_;
  // Carries results from callothersubr to pop.
  ArgumentsStack<float> ps_stack_;
  // Of the component being drawn; absolute operands count from here.
  Point origin_;
  // Of the glyph or component that last ran hsbw or sbw; `compose_accent` places the accent by it.
  float sidebearing_x_ = 0;
  std::optional<float> width_;
  StepCounter steps_;
  bool is_flexing_ = false;
  bool has_ended_ = false;
};

}  // namespace

// On failure the sink keeps whatever was drawn before the error, so the caller has to decide what
// to do with a partial outline.
Result<> draw_glyph(const Parameters& font, std::string_view name, OutlineBuilder& sink) {
  return Interpreter(font, sink, Interpreter::Goal::Outline).run_glyph(name);
}

std::optional<float> measure_glyph(const Parameters& font, std::string_view name) {
  DummyOutline sink;
  Interpreter interpreter(font, sink, Interpreter::Goal::Width);
  // A failed run gives no width, even if hsbw had already set one.
  return interpreter.run_glyph(name) ? interpreter.width() : std::nullopt;
}

}  // namespace pdf_font::font::type1
