/*
 * Computes unary and binary operators on operands that are already evaluated, so And and Or skip
 * no work here. Arithmetic turns both sides into numbers first, which makes text that spells no
 * number count as 0, and leaves the result to `decimals`.
 */
#include "xfa/formcalc-interpreter/operators.h"

#include "xfa/formcalc-interpreter/decimals.h"

namespace formcalc_interpreter::interpreter {

Value eval_unary(ast::UnaryOp op, const Value& operand) {
  // Comes before the null test because null is not true: its negation is 1, while a signed null
  // stays null.
  if (op == ast::UnaryOp::Not) return Value::truth(!operand.is_true());
  if (operand.is_null()) return {};
  return op == ast::UnaryOp::Neg ? -operand.to_number() : operand.to_number();
}

Result<Value> eval_binop(ast::BinaryOp op, const Value& left, const Value& right) {
  using enum ast::BinaryOp;
  // Needs the comparisons side by side in `ast::BinaryOp`, from Eq to Ge. Two nulls are equal, but
  // And and Or of two nulls give null.
  const bool is_comparison = op >= Eq && op <= Ge;
  // Beside anything else, null counts as 0.
  if (!is_comparison && left.is_null() && right.is_null()) return Value();
  switch (op) {
    case Add: return decimals::add(left.to_number(), right.to_number());
    case Sub: return decimals::add(left.to_number(), -right.to_number());
    case Mul: return decimals::multiply(left.to_number(), right.to_number());
    case Div:
      // A null divisor counts as 0, so 5 / null fails, while null / null has already returned
      // null.
      if (right.to_number() == 0) return fail(FormCalcError::division_by_zero());
      return decimals::divide(left.to_number(), right.to_number());
    case Eq: return Value::truth(left == right);
    case Ne: return Value::truth(left != right);
    case Lt: return Value::truth(left < right);
    case Le: return Value::truth(left <= right);
    case Gt: return Value::truth(left > right);
    case Ge: return Value::truth(left >= right);
    case And: return Value::truth(left.is_true() && right.is_true());
    case Or: return Value::truth(left.is_true() || right.is_true());
  }
  return Value();
}

}  // namespace formcalc_interpreter::interpreter
