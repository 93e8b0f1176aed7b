// The programs of calculator functions (ISO 32000-1, 7.10.5), compiled to a flat list.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "base/support/bytes.h"

namespace pdf_interpret {

// clang-format off
enum class PostScriptOp : uint8_t {
  Number,
  Abs, Add, Atan, Ceiling, Cos, Cvi, Cvr, Div, Exp, Floor, Idiv, Ln, Log, Mod, Mul, Neg, Round, Sin,
  Sqrt, Sub, Truncate,
  And, Bitshift, Eq, False, Ge, Gt, Le, Lt, Ne, Not, Or, True, Xor,
  Skip, SkipUnless,  // what "if" and "ifelse" become
  Copy, Dup, Exch, Index, Pop, Roll,
};
// clang-format on

struct CalculatorInstruction {
  PostScriptOp op;
  float number = 0;      // of Number
  uint32_t skipped = 0;  // of Skip and SkipUnless: how many of the following instructions
};

using CalculatorProgram = std::vector<CalculatorInstruction>;

// Nothing for a syntax error. What follows the outermost procedure is ignored.
std::optional<CalculatorProgram> compile_calculator(support::Bytes source);

}  // namespace pdf_interpret
