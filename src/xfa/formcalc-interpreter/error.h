#pragma once

#include <string>
#include <string_view>

#include "base/support/result.h"

namespace formcalc_interpreter {

// In characters, from 1.
struct Position {
  size_t line = 1;
  size_t col = 1;
};

// Why a script could not be read or run. The first error ends it.
class FormCalcError {
 public:
  enum class Kind {
    Lexer,
    Parse,
    Runtime,
    Type,
    UnknownFunction,
    ArgCount,
    CallDepth,
    DivisionByZero
  };

  static FormCalcError lexer(Position at, std::string_view message);
  static FormCalcError parse(Position at, std::string_view message);
  static FormCalcError runtime(std::string_view message);
  static FormCalcError type(std::string_view message);
  static FormCalcError unknown_function(std::string_view name);
  static FormCalcError arg_count(std::string_view name, std::string_view expected, size_t got);
  static FormCalcError call_depth(size_t max_frames);
  static FormCalcError division_by_zero();

  Kind kind() const { return kind_; }
  const std::string& message() const { return message_; }

 private:
  FormCalcError(Kind kind, std::string message) : kind_(kind), message_(std::move(message)) {}

  Kind kind_;
  std::string message_;
};

template <typename T = void>
using Result = support::Result<T, FormCalcError>;
using support::fail;

inline auto runtime_error(std::string_view message) {
  return fail(FormCalcError::runtime(message));
}

}  // namespace formcalc_interpreter
