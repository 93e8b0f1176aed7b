/*
 * Evaluates a compiled calculator program on a stack of at most 100 values. The inputs are clamped
 * to the domain and pushed first; then `step` runs one instruction at a time, moving a pointer
 * forward until it reaches the end of the program. An operation that fails ends the evaluation
 * without a result. Otherwise the values left on the stack, from bottom to top, become the outputs
 * and are clamped to the range.
 */
#include "draw/pdf-interpret/function/calculator.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>

#include "base/support/checked.h"
#include "base/support/log.h"
#include "base/support/work.h"

namespace pdf_interpret {
namespace {

using enum PostScriptOp;

constexpr size_t kStackSize = 100;
constexpr float kRadiansPerDegree = std::numbers::pi_v<float> / 180;
constexpr float kDegreesPerRadian = 57.29578f;

// A boolean counts as 0 or 1 wherever a number is wanted.
struct Value {
  float number;
  bool is_boolean;

  bool truth() const { return number != 0; }
  int32_t as_int() const { return support::saturate_cast<int32_t>(number); }
  uint32_t as_count() const { return support::saturate_cast<uint32_t>(number); }
};

template <typename T>
Value make_value(T value) {
  // The result type of an operation sets the flag: a comparison yields bool and so a boolean,
  // while arithmetic yields a plain number.
  return {static_cast<float>(value), std::same_as<T, bool>};
}

float angle(float numerator, float denominator) {
  // atan2 gives -180 to 180 degrees, and the negative half is moved up by a full turn: for -1 and
  // 0 it gives -90, which becomes 270.
  const float degrees = std::fmod(std::atan2(numerator, denominator) * kDegreesPerRadian, 360.0f);
  return degrees < 0 ? degrees + 360 : degrees;
}

uint32_t shift(Value bits, Value distance) {
  // 64 bits let the lowest 32-bit distance be negated without overflow. The remainder keeps the
  // shift below 32, as a wider one is undefined: 33 shifts by 1, and -2147483648 by 0.
  const int64_t left = distance.as_int();
  return left >= 0 ? bits.as_count() << left % 32 : bits.as_count() >> -left % 32;
}

// Each operation returns whether it succeeded.
class ArgumentsStack {
 public:
  std::span<const Value> values() const { return {values_.data(), size_}; }

  bool push(Value value) {
    if (!has_room(1)) return false;
    values_[size_++] = value;
    return true;
  }

  bool pop(Value& value) {
    if (!holds(1)) return false;
    value = values_[--size_];
    return true;
  }

  // Replace one or two operands by the Value that `op` makes of them.
  template <typename Op>
  bool replace_one(Op op) {
    if (!holds(1)) return false;
    top() = op(top());
    return true;
  }
  template <typename Op>
  bool replace_two(Op op) {
    Value second;
    // The top of the stack is the second operand, so "5 3 sub" pops 3 and then replaces 5 by 2.
    return pop(second) && replace_one([&](Value first) { return op(first, second); });
  }

  // The same for an `op` on numbers that gives a number or a bool.
  template <typename Op>
  bool unary(Op op) {
    return replace_one([&](Value x) { return make_value(op(x.number)); });
  }
  template <typename Op>
  bool binary(Op op) {
    return replace_two([&](Value a, Value b) { return make_value(op(a.number, b.number)); });
  }

  // Logical if either operand is a boolean, otherwise bitwise.
  template <typename Op>
  bool logical(Op op) {
    return replace_two([&](Value a, Value b) {
      // The bit operations promote bool to int, so the comparison with 0 is what makes the result
      // a boolean again.
      if (a.is_boolean || b.is_boolean) return make_value(op(a.truth(), b.truth()) != 0);
      return make_value(op(a.as_int(), b.as_int()));
    });
  }

  bool divide_integers() {
    Value operand;
    if (!pop(operand) || !holds(1)) return false;
    const int64_t divisor = operand.as_int();
    if (divisor == 0) return false;
    // The division is done in 64 bits, because -2147483648 / -1 does not fit in 32; the range
    // check below then turns that case into a failure. The quotient is cut toward zero: -7 by 2
    // gives -3.
    const int64_t quotient = top().as_int() / divisor;
    top() = make_value(quotient);
    return std::in_range<int32_t>(quotient);
  }

  bool exchange() {
    if (!holds(2)) return false;
    std::swap(top(), values_[size_ - 2]);
    return true;
  }

  bool copy(size_t count) {
    // Testing against the size first bounds `count` before it is added to the size in `has_room`.
    if (count > size_ || !has_room(count)) return false;
    std::copy_n(end() - count, count, end());
    size_ += count;
    return true;
  }

  // Depth 0 is the top, which is how Dup uses this.
  bool index(size_t depth) { return depth < size_ && push(values_[size_ - 1 - depth]); }

  bool roll(size_t count, int32_t distance) {
    if (count > size_) return false;
    // An empty window must leave here, since the remainder below would divide by zero.
    if (count == 0) return true;
    const auto window = static_cast<int32_t>(count);
    // Brings any distance, negative ones too, into 0 to window - 1. With a window of 3, a distance
    // of -2147483648 leaves -2, then 1, so 1 2 3 becomes 3 1 2.
    const int32_t upward = (distance % window + window) % window;
    std::rotate(end() - count, end() - upward, end());
    return true;
  }

 private:
  // Needs a value on the stack; callers check with `holds` first.
  Value& top() { return values_[size_ - 1]; }
  Value* end() { return values_.data() + size_; }

  bool holds(size_t count) const {
    if (size_ < count) LOG_ERROR("underflowed post script argument stack");
    return size_ >= count;
  }
  bool has_room(size_t count) const {
    if (size_ + count > kStackSize) LOG_ERROR("overflowed post script argument stack");
    return size_ + count <= kStackSize;
  }

  // Just the first `size_` values are meaningful; the rest are unset or left over from earlier
  // pops.
  std::array<Value, kStackSize> values_;
  size_t size_ = 0;
};

// Runs the instruction at `next`, and moves `next` past it and past what it skips.
bool step(const CalculatorInstruction*& next, ArgumentsStack& stack) {
  // `next` moves on before the switch, so a skip counts from the instruction after this one.
  const CalculatorInstruction& instruction = *next++;
  Value a;
  Value b;
  switch (instruction.op) {
    case Number: return stack.push(make_value(instruction.number));
    case Abs: return stack.unary([](float x) { return std::abs(x); });
    case Add: return stack.binary(std::plus());
    case Atan: return stack.binary(angle);
    case Ceiling: return stack.unary([](float x) { return std::ceil(x); });
    case Cos: return stack.unary([](float x) { return std::cos(x * kRadiansPerDegree); });
    // Numbers are floats throughout, so converting to an integer is the same as cutting off the
    // fraction: -1.5 gives -1.
    case Cvi:
    case Truncate: return stack.unary([](float x) { return std::trunc(x); });
    // The number stays, but the result loses the boolean flag, so a later Not works on bits.
    case Cvr: return stack.unary(std::identity());
    case Div: return stack.binary(std::divides());
    case Exp: return stack.binary([](float x, float y) { return std::pow(x, y); });
    case Floor: return stack.unary([](float x) { return std::floor(x); });
    case Idiv: return stack.divide_integers();
    case Ln: return stack.unary([](float x) { return std::log(x); });
    case Log: return stack.unary([](float x) { return std::log10(x); });
    // The result takes the sign of the dividend: -7 and 2 give -1.
    case Mod: return stack.binary([](float x, float y) { return std::fmod(x, y); });
    case Mul: return stack.binary(std::multiplies());
    case Neg: return stack.unary(std::negate());
    // Halves go up: -2.5 gives -2 and 2.5 gives 3. The sum is made in double, since in float
    // 0.49999997 + 0.5 would already be 1.
    case Round: return stack.unary([](double x) { return std::floor(x + 0.5); });
    case Sin: return stack.unary([](float x) { return std::sin(x * kRadiansPerDegree); });
    case Sqrt: return stack.unary([](float x) { return std::sqrt(x); });
    case Sub: return stack.binary(std::minus());

    case Eq: return stack.binary(std::equal_to());
    case Ne: return stack.binary(std::not_equal_to());
    case Ge: return stack.binary(std::greater_equal());
    case Gt: return stack.binary(std::greater());
    case Le: return stack.binary(std::less_equal());
    case Lt: return stack.binary(std::less());
    case True: return stack.push(make_value(true));
    case False: return stack.push(make_value(false));
    case And: return stack.logical(std::bit_and());
    case Or: return stack.logical(std::bit_or());
    case Xor: return stack.logical(std::bit_xor());
    case Not:
      // A boolean is flipped, a number has its bits inverted: 5 becomes -6.
      return stack.replace_one(
          [](Value x) { return x.is_boolean ? make_value(!x.truth()) : make_value(~x.as_int()); });
    case Bitshift:
      return stack.replace_two([](Value x, Value y) { return make_value(shift(x, y)); });

    case Skip: next += instruction.skipped; return true;
    case SkipUnless:
      // The condition is removed whichever way the branch goes. A plain number serves as well,
      // with 0 as false.
      if (!stack.pop(a)) return false;
      if (!a.truth()) next += instruction.skipped;
      return true;

    // The count is popped before copying, so it is not among the values copied: "1 2 2 copy"
    // leaves 1 2 1 2.
    case Copy: return stack.pop(a) && stack.copy(a.as_count());
    case Dup: return stack.index(0);
    case Exch: return stack.exchange();
    case Index: return stack.pop(a) && stack.index(a.as_count());
    case Pop: return stack.pop(a);
    // The distance lies on top of the count and has to be popped first.
    case Roll: return stack.pop(b) && stack.pop(a) && stack.roll(a.as_count(), b.as_int());
  }
  // Each enumerator returns above, so this is for a value outside the enum.
  return false;
}

}  // namespace

std::optional<Components> Type4::eval(std::span<const float> inputs) const {
  // A wrong number of inputs brings a warning, not a failure; inputs beyond the domain are pushed
  // unclamped.
  clamper.check_input_count(inputs.size());
  constexpr uint64_t kWorkPerInstruction = 4;
  // Without loops an instruction runs at most once, so the program's length bounds the work, and
  // it can be charged before the start even if branches are skipped.
  support::spend_work(kWorkPerInstruction * program.size());
  ArgumentsStack stack;
  for (size_t i = 0; i < inputs.size(); ++i) {
    if (!stack.push(make_value(clamper.clamp_input(i, inputs[i])))) return std::nullopt;
  }
  const CalculatorInstruction* const end = program.data() + program.size();
  // The test for equality relies on the compiler's skip counts: a skip lands on an instruction of
  // the program or exactly on its end.
  for (const CalculatorInstruction* next = program.data(); next != end;) {
    if (!step(next, stack)) return std::nullopt;
  }
  Components outputs;
  for (const Value& value : stack.values()) outputs.push_back(value.number);
  clamper.clamp_output(outputs);
  return outputs;
}

}  // namespace pdf_interpret
