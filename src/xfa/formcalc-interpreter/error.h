/*
 * Declares the error that reading and running a script share, and the result type that carries it.
 * Code that fails calls a factory for its kind of error and wraps it with `fail`; callers pass it
 * up unchanged.
 */
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/support/failure.h"
#include "base/support/result.h"

namespace formcalc_interpreter {

// In characters, from 1.
struct Position {
  size_t line = 1;
  size_t col = 1;
};

enum class FormCalcErrorKind : uint8_t {
  Lexer,
  Parse,
  Runtime,
  Type,
  UnknownFunction,
  ArgCount,
  CallDepth,
  DivisionByZero,
};

// Why a script could not be read or run. The first error ends it.
struct FormCalcError : support::Failure<FormCalcErrorKind> {
  using enum FormCalcErrorKind;
  using Failure::Failure;

  static FormCalcError lexer(Position at, std::string_view message);
  static FormCalcError parse(Position at, std::string_view message);
  static FormCalcError runtime(std::string_view message);
  static FormCalcError type(std::string_view message);
  static FormCalcError unknown_function(std::string_view name);
  static FormCalcError arg_count(std::string_view name, std::string_view expected, size_t got);
  static FormCalcError call_depth(size_t max_frames);
  static FormCalcError division_by_zero();
};

// With no argument it is the result of a call that can fail but has nothing to return.
template <typename T = void>
using Result = support::Result<T, FormCalcError>;
using support::fail;

// Returns the bare failure, not a `Result`, so one call serves functions with different result
// types.
inline auto runtime_error(std::string_view message) {
  return fail(FormCalcError::runtime(message));
}

}  // namespace formcalc_interpreter
