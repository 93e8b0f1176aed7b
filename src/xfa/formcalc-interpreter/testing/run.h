#pragma once

#include <string>
#include <string_view>

#include "xfa/formcalc-interpreter/interpreter.h"
#include "xfa/formcalc-interpreter/parser.h"

namespace formcalc_interpreter {

// The text of the script's value, "null", or the message of its error.
inline std::string run(std::string_view source, som_bridge::SomResolver* form = nullptr) {
  const Result<Value> result =
      lexer::tokenize(source).and_then(parser::parse).and_then([&](const ast::Block& script) {
        interpreter::Interpreter interpreter;
        return form ? interpreter.exec_with_resolver(script, *form) : interpreter.exec(script);
      });
  if (!result) return result.error().message();
  return result->is_null() ? "null" : result->to_string_val();
}

}  // namespace formcalc_interpreter
