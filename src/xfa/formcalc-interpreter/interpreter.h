// Running FormCalc, the calculation language of XFA forms:
//
//   TRY_ASSIGN(auto tokens, lexer::tokenize(source));
//   TRY_ASSIGN(const ast::Block script, parser::parse(std::move(tokens)));
//   TRY_ASSIGN(Value result, Interpreter().exec_with_resolver(script, form));
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "xfa/formcalc-interpreter/ast.h"
#include "xfa/formcalc-interpreter/budget.h"
#include "xfa/formcalc-interpreter/env.h"
#include "xfa/formcalc-interpreter/som_bridge.h"

namespace formcalc_interpreter::interpreter {

// Global variables and functions carry over from one run to the next. Used by one thread at a
// time, which needs a few MiB of stack.
//
// Besides its Budget, a script is held to 100,000 evaluated expressions, 10,000 turns of a loop and
// 64 nested calls.
class Interpreter {
 public:
  // `work` can lower the budget of each run.
  explicit Interpreter(uint64_t work = Budget::kMaxWork) : work_per_run_(work) {}

  // The value of the script's `return`, or else of its last statement. What it wrote before an
  // error stays written.
  Result<Value> exec_with_resolver(const ast::Block& script, som_bridge::SomResolver& resolver);
  // The same without a form: paths are merely names of variables.
  Result<Value> exec(const ast::Block& script);

  // By the last run, whether or not it failed.
  uint64_t work_spent() const { return work_spent_; }

 private:
  class Run;

  Env env_;
  std::unordered_map<std::string, std::shared_ptr<const ast::Function>> functions_;
  uint64_t eval_count_ = 0;
  uint64_t work_per_run_;
  uint64_t work_spent_ = 0;
};

}  // namespace formcalc_interpreter::interpreter
