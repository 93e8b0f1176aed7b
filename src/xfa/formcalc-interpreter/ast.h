// The syntax tree. It is immutable once parsed, so a script may be run any number of times.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "xfa/formcalc-interpreter/value.h"

namespace formcalc_interpreter::ast {

struct Expr;
using Child = std::unique_ptr<const Expr>;
using Block = std::vector<Expr>;

// A name or a SOM path, such as `total`, `a.#b..c`, `row[*].amount` or `row[i + 1]`.
struct Path {
  enum class Step : uint8_t { Ident, Member, Index, Descendant };
  struct ComputedIndex {
    size_t offset;  // where in `text` its value belongs
    Child index;
  };

  std::string text;
  std::vector<ComputedIndex> computed;
  Step last_step = Step::Ident;
  bool has_wildcard = false;
  bool has_relative_index = false;  // `row[-1]`, which is taken to match nothing
};

enum class UnaryOp : uint8_t { Neg, Pos, Not };
struct Unary {
  UnaryOp op;
  Child operand;
};

enum class BinaryOp : uint8_t { Add, Sub, Mul, Div, Eq, Ne, Lt, Le, Gt, Ge, And, Or };
struct Binary {
  BinaryOp op;
  Child left;
  Child right;
};

struct Assign {
  Child target;  // anything; whether it can be assigned shows when it runs
  Child value;
};

struct Call {
  std::string name;  // for a method, with the path of its object
  Block args;
};

struct If {
  struct Branch {
    Child condition;
    Block body;
  };

  std::vector<Branch> branches;  // the `if`, then each `elseif`
  std::optional<Block> else_body;
};

struct While {
  Child condition;
  Block body;
};

struct For {
  std::string variable;
  Child start;
  Child end;
  Child step;  // may be null
  bool upto = true;
  Block body;
};

struct Foreach {
  std::string variable;
  // A list in parentheses, or an expression whose text is split at its commas.
  std::variant<Block, Child> iterable;
  Block body;
};

struct Function {
  std::vector<std::string> params;
  Block body;
};
struct Func {
  std::string name;
  std::shared_ptr<const Function> function;  // an interpreter keeps it beyond the run
};

struct Var {
  std::string name;
  Child init;  // may be null
};

struct Return {
  Child value;  // may be null
};
struct Break {};
struct Continue {};

// An expression or a statement. A Value is a literal.
struct Expr : std::variant<Value, Path, Unary, Binary, Assign, Call, If, While, For, Foreach, Func,
                           Var, Return, Break, Continue> {
  using variant::variant;
};

}  // namespace formcalc_interpreter::ast
