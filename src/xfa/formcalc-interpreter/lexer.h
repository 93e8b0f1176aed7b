#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "xfa/formcalc-interpreter/error.h"

namespace formcalc_interpreter::lexer {

// clang-format off
enum class TokenKind : uint8_t {
  NumberLit, StringLit, Ident,
  Break, Continue, Do, Downto, Else, ElseIf, End, EndFor, EndFunc, EndIf, EndWhile, For, Foreach,
  Func, If, In, Null, Return, Step, Then, Throw, Upto, Var, While,
  Plus, Minus, Star, Slash, Eq, Ne, Lt, Le, Gt, Ge, And, Or, Not, Amp, Assign,
  Dot, DotDot, Hash, LParen, RParen, LBracket, RBracket, Comma,
  Eof, Newline,
};
// clang-format on

struct Token {
  TokenKind kind;
  Position position;
  double number = 0;  // of a NumberLit
  std::string text;   // of a StringLit, with its escapes resolved, or of an Ident
};

// For messages: "RParen", "NumberLit(3.0)".
std::string_view debug_text(TokenKind kind);
std::string debug_text(const Token& token);

// The tokens of a script, the last of which is Eof. Line breaks are tokens; comments are not.
Result<std::vector<Token>> tokenize(std::string_view source);

}  // namespace formcalc_interpreter::lexer
