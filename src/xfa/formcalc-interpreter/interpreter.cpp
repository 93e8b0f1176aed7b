/*
 * Runs a parsed script by walking its tree, with one `run` overload for each kind of node.
 * Statements go through `exec_block` and `eval_signal`, which pass return, break and continue
 * upwards as a `Signal`; operands go through `eval`, which keeps just the value. Each execution
 * gets a `Run` of its own with a new budget and depth counters, while variables and functions live
 * in the `Interpreter`. Paths are turned into text first and then looked up in the form or among
 * the variables.
 */
#include "xfa/formcalc-interpreter/interpreter.h"

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/checked.h"
#include "base/support/functional.h"
#include "base/support/split.h"
#include "base/support/unicode.h"
#include "xfa/formcalc-interpreter/builtins/builtin.h"
#include "xfa/formcalc-interpreter/decimals.h"
#include "xfa/formcalc-interpreter/operators.h"

namespace formcalc_interpreter::interpreter {
namespace {

using ast::Block;
using ast::Expr;
using ast::Path;
using support::equals_ignoring_ascii_case;

constexpr uint64_t kMaxEvaluations = 100'000;
constexpr int kMaxTurns = 10'000;
constexpr size_t kMaxCalls = 64;
// Each level is a recursive C++ call, so this bounds the native stack. The call limit alone would
// not: a function that calls itself beneath 400 nested sums passes 1000 levels in its third call.
constexpr int kMaxNesting = 1000;

// How a statement ended.
struct Signal {
  enum Kind { Normal, Return, Break, Continue };

  // Implicit on purpose: `eval_signal` returns a `Result<Signal>`, and the overloads of `run` that
  // give a plain `Value` convert to a normal ending through this.
  Signal(Value value = {}, Kind kind = Normal) : value(std::move(value)), kind(kind) {}

  Value value;
  Kind kind;
};

}  // namespace

class Interpreter::Run {
 public:
  Run(Interpreter& interpreter, som_bridge::SomResolver* resolver)
      : interpreter_(interpreter),
        env_(interpreter.env_),
        resolver_(resolver),
        budget_(interpreter.work_per_run_) {}
  // Done in the destructor so that a run that ends in an error reports its work too.
  ~Run() { interpreter_.work_spent_ = budget_.spent(); }

  // A script, or the body of a function.
  Result<Value> exec(const Block& body) {
    TRY_ASSIGN(Signal end, exec_block(body));
    // A break or continue that gets this far met no loop in the same body. A function called
    // inside a loop therefore cannot end its caller's loop. A return needs no such check, since
    // this is where it stops.
    if (end.kind == Signal::Break) return runtime_error("break outside of loop");
    if (end.kind == Signal::Continue) return runtime_error("continue outside of loop");
    return std::move(end.value);
  }

 private:
  // Stops at the first statement that does not end normally and hands its signal to the enclosing
  // loop or body. An empty block ends normally with null.
  Result<Signal> exec_block(const Block& block) {
    Signal last;
    for (const Expr& statement : block) {
      TRY_ASSIGN(last, eval_signal(statement));
      if (last.kind != Signal::Normal) break;
    }
    return last;
  }

  Result<Signal> eval_signal(const Expr& expr) {
    TRY(budget_.charge_work());
    if (nesting_ == kMaxNesting) return runtime_error("evaluation nested too deeply");
    ++nesting_;
    // The outcome is kept in `result` rather than returned at once, so that `nesting_` is lowered
    // after a failure as well.
    auto result = std::visit([&](const auto& node) -> Result<Signal> { return run(node); },
                             static_cast<const Expr::variant&>(expr));
    --nesting_;
    // Charged for every string a node yields, including one merely read from a variable, so a
    // script that keeps doubling a string runs out of budget.
    if (result) TRY(charge_text_of(result->value));
    return result;
  }

  Result<Value> eval(const Expr& expr) {
    // Statements run by `exec_block` do not pass here: they are charged as work but not counted as
    // evaluations. The kind of the signal is dropped below.
    if (++interpreter_.eval_count_ > kMaxEvaluations) return Budget::instruction_limit();
    TRY_ASSIGN(Signal signal, eval_signal(expr));
    return std::move(signal.value);
  }

  Result<Value> eval_or(const ast::Child& expr, const Value& absent) {
    return expr ? eval(*expr) : absent;
  }

  Result<> charge_text_of(const Value& value) {
    return budget_.charge_text(value.as_string() ? value.as_string()->size() : 0);
  }

  // A name is hashed whenever it is used, and may be as long as the script.
  Result<> declare(const std::string& name, Value value) {
    TRY(budget_.charge_text(name.size()));
    env_.declare(name, std::move(value));
    return {};
  }

  // Values and operators

  static Result<Value> run(const Value& literal) { return literal; }

  Result<Value> run(const ast::Unary& unary) {
    TRY_ASSIGN(const Value operand, eval(*unary.operand));
    return eval_unary(unary.op, operand);
  }

  Result<Value> run(const ast::Binary& binary) {
    TRY_ASSIGN(const Value left, eval(*binary.left));
    TRY_ASSIGN(const Value right, eval(*binary.right));
    return eval_binop(binary.op, left, right);
  }

  // Names and paths

  // With the computed indexes filled in. Nothing if one of them can match no node.
  Result<std::optional<std::string>> text_of(const Path& path) {
    TRY(budget_.charge_text(path.text.size()));
    // A relative index such as `row[+1]` can match nothing here, so the path reads as null.
    bool can_match = !path.has_relative_index;
    std::string text;
    size_t copied = 0;
    // `offset` is where the index belongs in the text. For `row[i + 1].amount` with i = 1, the
    // part up to the bracket is copied, then "2", then the rest, which gives `row[2].amount`.
    for (const auto& [offset, index] : path.computed) {
      TRY_ASSIGN(const Value value, eval(*index));
      // The remaining indexes are still evaluated after one is negative, so their side effects and
      // errors are not lost. NaN fails the comparison too.
      can_match = can_match && value.to_number() >= 0;
      text.append(path.text, copied, offset - copied);
      // Saturates because a script can compute an index beyond the range of int64_t.
      text += std::to_string(support::saturate_cast<int64_t>(value.to_number()));
      copied = offset;
    }
    if (!can_match) return std::nullopt;
    return std::move(text.append(path.text, copied));
  }

  // A variable hides the form's node of the same name.
  bool is_in_form(const Path& path) {
    // Only a path that is a single name can be hidden, so `total` may mean a variable while
    // `row[0].amount` goes to the form.
    return resolver_ != nullptr && (path.last_step != Path::Step::Ident || !env_.get(path.text));
  }

  Result<Value> run(const Path& path) {
    TRY_ASSIGN(const auto text, text_of(path));
    if (!text) return Value();
    if (is_in_form(path)) {
      TRY_ASSIGN(auto value, resolver_->resolve_path(*text));
      return std::move(value).value_or(Value());
    }
    // Reached without a form, or when a variable hides the node. An unknown name is null, not an
    // error.
    const Value* variable = env_.get(*text);
    return variable != nullptr ? *variable : Value();
  }

  Result<Value> run(const ast::Assign& assign) {
    // The value comes first, so its side effects happen before the target is checked and before
    // the target's indexes are computed.
    TRY_ASSIGN(Value value, eval(*assign.value));
    const auto* path = std::get_if<Path>(assign.target.get());
    if (path == nullptr || path->last_step == Path::Step::Descendant) {
      return runtime_error("invalid assignment target");
    }
    TRY_ASSIGN(const auto text, text_of(*path));
    // With an index that can match no node, nothing is written, but the assignment still has its
    // value.
    if (!text) return value;
    if (is_in_form(*path)) {
      TRY_ASSIGN(const bool taken, resolver_->assign_path(*text, value));
      // If the form does not take a plain name, it becomes a variable below. A longer path is
      // dropped instead, without an error.
      if (taken || path->last_step != Path::Step::Ident) return value;
    }
    env_.set(*text, value);
    return value;
  }

  Result<Value> run(const ast::Var& var) {
    // Evaluated before the name is declared, so `var x = x + 1` reads the earlier x.
    TRY_ASSIGN(Value value, eval_or(var.init, {}));
    TRY(declare(var.name, value));
    return value;
  }

  // Calls

  Result<Value> run(const ast::Func& func) {
    TRY(budget_.charge_text(func.name.size()));
    // A function exists once its definition has been run, so calling it earlier fails. A later
    // definition replaces an earlier one.
    interpreter_.functions_[func.name] = func.function;
    return Value();
  }

  Result<Value> run(const ast::Call& call) {
    TRY(budget_.charge_text(call.name.size()));
    // These two need the path itself: once evaluated, a missing node and an empty one would both
    // be null.
    if (const auto* path = call.args.size() == 1 ? std::get_if<Path>(&call.args[0]) : nullptr) {
      if (equals_ignoring_ascii_case(call.name, "Exists")) return eval_exists_arg(*path);
      if (equals_ignoring_ascii_case(call.name, "HasValue") && is_in_form(*path)) {
        return eval_has_value_arg(*path);
      }
    }

    const builtins::Builtin* builtin = builtins::find_builtin(call.name);
    // Arguments are evaluated before the name is resolved, so they take effect even if the
    // function turns out to be unknown. For an aggregate, `row[*].amount` becomes one argument per
    // match.
    TRY_ASSIGN(std::vector<Value> args, eval_list(call.args, builtin && builtin->is_aggregate));
    if (resolver_ != nullptr) {
      if (auto answer = som_bridge::call_som_builtin(*resolver_, call.name, args)) return *answer;
    }
    // Built-in functions come before the script's own, so a script cannot replace one.
    if (builtin != nullptr) return builtins::call_builtin(*builtin, args, budget_);

    const auto found = interpreter_.functions_.find(call.name);
    if (found != interpreter_.functions_.end()) {
      return call_function(call.name, found->second, std::move(args));
    }
    // The methods of form objects do nothing here.
    if (support::contains(call.name, ".")) return Value();
    return fail(FormCalcError::unknown_function(call.name));
  }

  // The pointer is a copy, since the body may declare the function anew.
  Result<Value> call_function(
      std::string_view name,
      std::shared_ptr<const ast::Function> function,  // NOLINT(performance-*)
      std::vector<Value> args) {
    if (args.size() != function->params.size()) {
      return fail(
          FormCalcError::arg_count(name, std::to_string(function->params.size()), args.size()));
    }
    if (calls_ == kMaxCalls) return fail(FormCalcError::call_depth(kMaxCalls));
    // The arguments were evaluated in the caller's scope. This opens the one that holds the
    // parameters, which ends with the call.
    const Env::Scope scope(env_);
    for (size_t i = 0; i < args.size(); ++i) TRY(declare(function->params[i], std::move(args[i])));
    // Raised only after the parameters are declared: a failure there returns before `leave` exists
    // to lower it again.
    ++calls_;
    const support::ScopeExit leave([this] { --calls_; });
    return exec(function->body);
  }

  Result<Value> eval_exists_arg(const Path& path) {
    TRY_ASSIGN(const auto text, text_of(path));
    if (!text || !is_in_form(path)) return 0.0;
    return resolver_->exists_path(*text).map(Value::truth);
  }

  Result<Value> eval_has_value_arg(const Path& path) {
    TRY_ASSIGN(const auto text, text_of(path));
    if (!text) return 0.0;
    TRY_ASSIGN(const auto value, resolver_->resolve_path(*text));
    // This value did not come through `eval_signal`, which would have charged for its text.
    if (value) TRY(charge_text_of(*value));
    return Value::truth(value && value->has_value());
  }

  const Path* wildcard_path(const Expr& expr) {
    const auto* path = std::get_if<Path>(&expr);
    // Without a form there is nothing to expand, so the path is then evaluated like any other.
    return path != nullptr && path->has_wildcard && resolver_ != nullptr ? path : nullptr;
  }

  // The values of all matches, or one null.
  Result<> append_matches(const Path& path, std::vector<Value>& values) {
    TRY_ASSIGN(const auto text, text_of(path));
    std::vector<Value> matches;
    // A failed lookup counts as no match, and so yields the single null.
    if (text) matches = resolver_->resolve_all(*text).value_or(std::vector<Value>());
    if (matches.empty()) matches.emplace_back();
    // The matches bypass `eval_signal`, so their work and text are charged here.
    TRY(budget_.charge_work(matches.size()));
    for (Value& match : matches) {
      TRY(charge_text_of(match));
      values.push_back(std::move(match));
    }
    return {};
  }

  Result<std::vector<Value>> eval_list(const Block& exprs, bool spread_wildcards) {
    std::vector<Value> values;
    for (const Expr& expr : exprs) {
      if (const Path* path = spread_wildcards ? wildcard_path(expr) : nullptr) {
        TRY(append_matches(*path, values));
      } else {
        TRY_ASSIGN(values.emplace_back(), eval(expr));
      }
    }
    return values;
  }

  // Control flow

  static Result<Signal> run(ast::Break) { return Signal({}, Signal::Break); }
  static Result<Signal> run(ast::Continue) { return Signal({}, Signal::Continue); }

  Result<Signal> run(const ast::Return& statement) {
    TRY_ASSIGN(Value value, eval_or(statement.value, {}));
    return Signal(std::move(value), Signal::Return);
  }

  Result<Signal> run(const ast::If& statement) {
    for (const auto& [condition, body] : statement.branches) {
      TRY_ASSIGN(const Value holds, eval(*condition));
      if (holds.is_true()) return exec_block(body);
    }
    // When no branch holds and there is no else, the value is 0, not null.
    return statement.else_body ? exec_block(*statement.else_body) : Signal(0.0);
  }

  // Runs the body for as long as `prepare(turn)` says so. Its value is that of the last turn that
  // ran to its end, or 0.
  Result<Signal> run_loop(const Block& body, support::FunctionRef<Result<bool>(size_t)> prepare) {
    Signal last(0.0);
    for (size_t turn = 0;; ++turn) {
      TRY(budget_.charge_work());
      TRY_ASSIGN(const bool goes_on, prepare(turn));
      if (!goes_on) return last;
      TRY_ASSIGN(Signal end, exec_block(body));
      if (end.kind == Signal::Return) return end;
      if (end.kind == Signal::Break) return last;
      // A turn cut short by continue leaves `last` alone. If the turns end with 10, then 20, then
      // a break, the loop's value is 20.
      if (end.kind == Signal::Normal) last = std::move(end);
    }
  }

  Result<Signal> run(const ast::While& loop) {
    return run_loop(loop.body, [&](size_t turn) -> Result<bool> {
      // Checked before the condition, so a loop may complete at most 9,999 turns.
      if (turn == kMaxTurns) return runtime_error("while loop iteration limit exceeded");
      return eval(*loop.condition).map(&Value::is_true);
    });
  }

  Result<Signal> run(const ast::For& loop) {
    // Start, end and step are evaluated once, before the scope opens, so they cannot see the loop
    // variable.
    TRY_ASSIGN(double counter, eval(*loop.start).map(&Value::to_number));
    TRY_ASSIGN(const double end, eval(*loop.end).map(&Value::to_number));
    TRY_ASSIGN(const double step, eval_or(loop.step, 1.0).map(&Value::to_number));
    const Env::Scope scope(env_);
    return run_loop(loop.body, [&](size_t turn) -> Result<bool> {
      if (turn == kMaxTurns) return runtime_error("for loop iteration limit exceeded");
      // Added in decimals so that 0 upto 0.3 step 0.1 has its fourth turn; in binary the sum would
      // be 0.30000000000000004 and pass the end. The counter is kept apart from the script's
      // variable, so assigning to that in the body does not change the turns.
      if (turn > 0) counter = decimals::add(counter, loop.upto ? step : -step);
      if (loop.upto ? counter > end : counter < end) return false;
      TRY(declare(loop.variable, counter));
      return true;
    });
  }

  Result<std::vector<Value>> items_of(const ast::Foreach& loop) {
    if (const auto* list = std::get_if<Block>(&loop.iterable)) return eval_list(*list, true);
    const Expr& expr = *std::get<ast::Child>(loop.iterable);
    std::vector<Value> items;
    if (const Path* path = wildcard_path(expr)) {
      TRY(append_matches(*path, items));
      return items;
    }
    TRY_ASSIGN(const std::string text, eval(expr).map(&Value::to_string_val));
    // One unit for each comma, charged before the split builds the items. "a, b,,c" has three
    // commas and gives four items, the third of them empty.
    TRY(budget_.charge_work(std::ranges::count(text, ',')));
    for (const auto piece : support::split(text, ",")) items.emplace_back(support::trim(piece));
    return items;
  }

  Result<Signal> run(const ast::Foreach& loop) {
    // All items are gathered before the first turn, so what the body writes cannot change them.
    TRY_ASSIGN(std::vector<Value> items, items_of(loop));
    const Env::Scope scope(env_);
    return run_loop(loop.body, [&](size_t turn) -> Result<bool> {
      // The number of items is the bound here; the limit on turns is not applied.
      if (turn == items.size()) return false;
      TRY(declare(loop.variable, std::move(items[turn])));
      return true;
    });
  }

  Interpreter& interpreter_;
  Env& env_;
  // Null when the script runs without a form.
  som_bridge::SomResolver* resolver_;
  Budget budget_;
  size_t calls_ = 0;
  int nesting_ = 0;
};

Result<Value> Interpreter::exec_with_resolver(const Block& script,
                                              som_bridge::SomResolver& resolver) {
  return Run(*this, &resolver).exec(script);
}

Result<Value> Interpreter::exec(const Block& script) { return Run(*this, nullptr).exec(script); }

}  // namespace formcalc_interpreter::interpreter
