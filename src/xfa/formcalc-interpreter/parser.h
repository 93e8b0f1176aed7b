#pragma once

#include <vector>

#include "xfa/formcalc-interpreter/ast.h"
#include "xfa/formcalc-interpreter/lexer.h"

namespace formcalc_interpreter::parser {

// The statements of a script, from the result of `tokenize`. A tree over 500 deep is refused.
Result<ast::Block> parse(std::vector<lexer::Token> tokens);

}  // namespace formcalc_interpreter::parser
