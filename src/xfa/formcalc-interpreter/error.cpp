/*
 * Builds each kind of script error as a pair of kind and finished message. The text is formatted
 * at once, so the views passed in need not outlive the call. Lexer and parse errors put a position
 * in their text; the others name no place in the script.
 */
#include "xfa/formcalc-interpreter/error.h"

#include <fmt/core.h>

namespace formcalc_interpreter {

FormCalcError FormCalcError::lexer(Position at, std::string_view message) {
  return {Lexer, fmt::format("Lexer error at line {}, col {}: {}", at.line, at.col, message)};
}

FormCalcError FormCalcError::parse(Position at, std::string_view message) {
  return {Parse, fmt::format("Parse error at line {}, col {}: {}", at.line, at.col, message)};
}

FormCalcError FormCalcError::runtime(std::string_view message) {
  return {Runtime, fmt::format("Runtime error: {}", message)};
}

FormCalcError FormCalcError::type(std::string_view message) {
  return {Type, fmt::format("Type error: {}", message)};
}

FormCalcError FormCalcError::unknown_function(std::string_view name) {
  return {UnknownFunction, fmt::format("Unknown function: {}", name)};
}

// `expected` is text, not a number, so that it can hold any wording. A function of two parameters
// called with one gives "expected 2, got 1".
FormCalcError FormCalcError::arg_count(std::string_view name, std::string_view expected,
                                       size_t got) {
  return {ArgCount, fmt::format("Wrong number of arguments for {}: expected {}, got {}", name,
                                expected, got)};
}

FormCalcError FormCalcError::call_depth(size_t max_frames) {
  return {CallDepth, fmt::format("call depth limit exceeded (max {} frames)", max_frames)};
}

FormCalcError FormCalcError::division_by_zero() { return {DivisionByZero, "Division by zero"}; }

}  // namespace formcalc_interpreter
