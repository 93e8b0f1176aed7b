#pragma once

#include "xfa/formcalc-interpreter/ast.h"
#include "xfa/formcalc-interpreter/error.h"

namespace formcalc_interpreter::interpreter {

// Both give a number or null. Division by zero is the only failure.
Value eval_unary(ast::UnaryOp op, const Value& operand);
Result<Value> eval_binop(ast::BinaryOp op, const Value& left, const Value& right);

}  // namespace formcalc_interpreter::interpreter
