/*
 * Translates the source of a calculator function into one flat list of instructions, so that
 * running it takes no recursion. `parse_procedure` reads from an opening brace to its match, calls
 * itself for inner braces, and hands what it reads to a `Procedure`. That keeps finished inner
 * lists aside until a conditional splices them in behind skip instructions. A syntax error at any
 * level makes the whole compilation give nothing.
 */
#include "draw/pdf-interpret/function/calculator_program.h"

#include <algorithm>
#include <string_view>

#include "base/support/log.h"
#include "base/support/utf.h"
#include "model/pdf-syntax/object/number.h"

namespace pdf_interpret {
namespace {

using enum PostScriptOp;
using pdf_syntax::Reader;

// A gradient written as a chain of "ifelse" nests once for each of its stops.
constexpr int kMaxProcedureNesting = 128;
// Source past 16 MiB is not read, so a program that goes on there lacks its closing brace and is
// refused. The limit also keeps branch lengths within the 32 bits of a skip.
constexpr size_t kMaxSourceSize = size_t{1} << 24;

struct NamedOp {
  std::string_view name;
  PostScriptOp op;
};

// clang-format off
constexpr NamedOp kOperators[] = {
    {"abs", Abs}, {"add", Add}, {"and", And}, {"atan", Atan}, {"bitshift", Bitshift},
    {"ceiling", Ceiling}, {"copy", Copy}, {"cos", Cos}, {"cvi", Cvi}, {"cvr", Cvr}, {"div", Div},
    {"dup", Dup}, {"eq", Eq}, {"exch", Exch}, {"exp", Exp}, {"false", False}, {"floor", Floor},
    {"ge", Ge}, {"gt", Gt}, {"idiv", Idiv}, {"index", Index}, {"le", Le}, {"ln", Ln}, {"log", Log},
    {"lt", Lt}, {"mod", Mod}, {"mul", Mul}, {"ne", Ne}, {"neg", Neg}, {"not", Not}, {"or", Or},
    {"pop", Pop}, {"roll", Roll}, {"round", Round}, {"sin", Sin}, {"sqrt", Sqrt}, {"sub", Sub},
    {"true", True}, {"truncate", Truncate}, {"xor", Xor}};
// clang-format on
static_assert(std::ranges::is_sorted(kOperators, {}, &NamedOp::name));

// One procedure being compiled.
class Procedure {
 public:
  // Nested procedures that no conditional has taken are dropped here.
  CalculatorProgram finish() && { return std::move(code_); }

  void add_number(float number) { code_.push_back({Number, number}); }

  // A nested procedure waits for the next "if" or "ifelse".
  void add_procedure(CalculatorProgram nested) {
    if (pending_.size() == 2) {
      LOG_ERROR("overflowed post script argument stack");
      return;
    }
    pending_.push_back(std::move(nested));
  }

  bool add_operator(std::string_view name) {
    if (name == "if") return add_conditional(1);
    if (name == "ifelse") return add_conditional(2);
    // The binary search depends on the table being sorted by name, which the static_assert above
    // enforces.
    const auto* found = std::ranges::lower_bound(kOperators, name, {}, &NamedOp::name);
    if (found == std::end(kOperators) || found->name != name) {
      // The name is raw bytes from the file, so it is checked to be UTF-8 before it goes into the
      // log.
      LOG_ERROR("encountered unknown postscript operator {}",
                support::is_valid_utf8(name) ? name : "{non-ascii key}");
      return false;
    }
    code_.push_back({found->op});
    return true;
  }

 private:
  bool add_conditional(size_t branches) {
    if (pending_.size() < branches) {
      LOG_ERROR("underflowed post script argument stack");
      return false;
    }
    // The last one or two pending procedures are the branches; with "if", an older one stays
    // pending for a later conditional.
    const auto then = pending_.end() - static_cast<int>(branches);
    // This Skip ends the first branch and jumps over the second. It has to be added before the
    // branch is measured below, so that a false condition jumps past it too: "{1 2} {3} ifelse"
    // becomes SkipUnless 3, 1, 2, Skip 1, 3.
    if (branches == 2) then->push_back(skip_over(Skip, then[1]));
    code_.push_back(skip_over(SkipUnless, *then));
    for (auto branch = then; branch != pending_.end(); ++branch) {
      code_.insert(code_.end(), branch->begin(), branch->end());
    }
    pending_.erase(then, pending_.end());
    return true;
  }

  static CalculatorInstruction skip_over(PostScriptOp op, const CalculatorProgram& branch) {
    return {.op = op, .skipped = static_cast<uint32_t>(branch.size())};
  }

  CalculatorProgram code_;
  std::vector<CalculatorProgram> pending_;
};

std::optional<CalculatorProgram> parse_procedure(Reader& reader, int depth) {
  // The outermost procedure has depth 1, so 128 levels pass and the next is refused, which bounds
  // the recursion on input such as a long run of braces.
  if (depth > kMaxProcedureNesting || !reader.forward_tag("{")) return std::nullopt;
  Procedure procedure;
  while (true) {
    reader.skip_white_spaces_and_comments();
    if (reader.forward_tag("}")) return std::move(procedure).finish();
    if (reader.peek() == '{') {
      auto nested = parse_procedure(reader, depth + 1);
      if (!nested) return std::nullopt;
      procedure.add_procedure(*std::move(nested));
    } else if (const auto number = pdf_syntax::Number::read(reader)) {
      procedure.add_number(number->as_f32());
    } else if (!procedure.add_operator(support::as_text(reader.read_regular()))) {
      return std::nullopt;
    }
  }
}

}  // namespace

std::optional<CalculatorProgram> compile_calculator(support::Bytes source) {
  Reader reader(source.first(std::min(source.size(), kMaxSourceSize)));
  reader.skip_white_spaces_and_comments();
  return parse_procedure(reader, 1);
}

}  // namespace pdf_interpret
