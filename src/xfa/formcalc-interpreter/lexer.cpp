/*
 * Splits the source into tokens, each with the position where it starts. `next` skips blanks and a
 * comment, then chooses a reader by the first character; the readers consume `rest_` through
 * `take` and `accept`, which keep `position_` in step. Line ends become tokens rather than blanks.
 * `tokenize` repeats this up to the end of the source or the first error.
 */
#include "xfa/formcalc-interpreter/lexer.h"

#include <fmt/core.h>

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/enum_table.h"
#include "base/support/number_text.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace formcalc_interpreter::lexer {
namespace {

using enum TokenKind;
using support::is_ascii_digit;

// A keyword is spelt like its name, in any case.
// clang-format off
constexpr support::EnumTable<TokenKind, std::string_view> kNames = {
    {{NumberLit, "NumberLit"}, {StringLit, "StringLit"}, {Ident, "Ident"}, {Break, "Break"},
     {Continue, "Continue"}, {Do, "Do"}, {Downto, "Downto"}, {Else, "Else"}, {ElseIf, "ElseIf"},
     {End, "End"}, {EndFor, "EndFor"}, {EndFunc, "EndFunc"}, {EndIf, "EndIf"},
     {EndWhile, "EndWhile"}, {For, "For"}, {Foreach, "Foreach"}, {Func, "Func"}, {If, "If"},
     {In, "In"}, {Null, "Null"}, {Return, "Return"}, {Step, "Step"}, {Then, "Then"},
     {Throw, "Throw"}, {Upto, "Upto"}, {Var, "Var"}, {While, "While"}, {Plus, "Plus"},
     {Minus, "Minus"}, {Star, "Star"}, {Slash, "Slash"}, {Eq, "Eq"}, {Ne, "Ne"}, {Lt, "Lt"},
     {Le, "Le"}, {Gt, "Gt"}, {Ge, "Ge"}, {And, "And"}, {Or, "Or"}, {Not, "Not"}, {Amp, "Amp"},
     {Assign, "Assign"}, {Dot, "Dot"}, {DotDot, "DotDot"}, {Hash, "Hash"}, {LParen, "LParen"},
     {RParen, "RParen"}, {LBracket, "LBracket"}, {RBracket, "RBracket"}, {Comma, "Comma"},
     {Eof, "Eof"}, {Newline, "Newline"}}};
// clang-format on

// The longer ones first.
constexpr std::pair<std::string_view, TokenKind> kSymbols[] = {
    {"==", Eq},    {"<=", Le},      {"<>", Ne},     {">=", Ge},   {"..", DotDot}, {"=", Assign},
    {"<", Lt},     {">", Gt},       {"+", Plus},    {"-", Minus}, {"*", Star},    {"/", Slash},
    {"&", Amp},    {"|", Or},       {"#", Hash},    {".", Dot},   {",", Comma},   {"(", LParen},
    {")", RParen}, {"[", LBracket}, {"]", RBracket}};

TokenKind kind_of_word(std::string_view word) {
  const auto kind = kNames.find_if(
      [&](std::string_view name) { return support::equals_ignoring_ascii_case(word, name); });
  // The ranges depend on the order in which TokenKind is declared. They leave out names that are
  // not keywords, so a script can call a variable `plus` or `comma`, while `eq` and `and` are
  // operators.
  const bool is_word = kind && ((kind >= Break && kind <= While) || (kind >= Eq && kind <= Not));
  return is_word ? *kind : Ident;
}

class Lexer {
 public:
  explicit Lexer(std::string_view source) : rest_(source) {}

  Result<Token> next() {
    take_while([](char32_t c) { return c == ' ' || c == '\t' || c == '\v' || c == '\f'; });
    if (rest_.starts_with(';') || rest_.starts_with("//")) {
      // Stops before the line end, which then becomes a Newline token of its own.
      take_while([](char32_t c) { return c != '\n' && c != '\r'; });
    }
    start_ = position_;
    if (rest_.empty()) return Token{Eof, start_};
    // "\r\n" must be tried first, or it would count as two lines.
    if (accept("\r\n") || accept("\n") || accept("\r")) {
      position_ = {start_.line + 1, 1};
      return Token{Newline, start_};
    }
    if (accept("\"")) return string();

    // A copy to look ahead with, so the reader chosen below still finds the first character in
    // `rest_`.
    std::string_view ahead = rest_;
    const char32_t first = support::pop_code_point(ahead);
    // A dot starts a number only if a digit follows: `.5` is a number, while the dot in `a.b` is a
    // symbol.
    if (is_ascii_digit(first) || (first == '.' && !ahead.empty() && is_ascii_digit(ahead[0]))) {
      return number();
    }
    if (support::is_alphabetic(first) || first == '_' || first == '$' || first == '!') {
      return word();
    }
    for (const auto& [symbol, kind] : kSymbols) {
      if (accept(symbol)) return Token{kind, start_};
    }
    return error(fmt::format("unexpected character: '{}'", support::to_utf8(take())));
  }

 private:
  tl::unexpected<FormCalcError> error(std::string_view message) const {
    return fail(FormCalcError::lexer(start_, message));
  }

  char32_t take() {
    const char32_t c = support::pop_code_point(rest_);
    // Line breaks inside strings come through here; those between tokens are counted in `next`.
    position_ =
        c == '\n' ? Position{position_.line + 1, 1} : Position{position_.line, position_.col + 1};
    return c;
  }

  template <typename Test>
  void take_while(Test test) {
    // Tests each character on a copy, so the first one that fails stays unread.
    for (std::string_view ahead = rest_; !ahead.empty() && test(support::pop_code_point(ahead));) {
      take();
    }
  }

  bool accept(std::string_view ascii) {
    if (!rest_.starts_with(ascii)) return false;
    rest_.remove_prefix(ascii.size());
    // Bytes equal columns only because the text is ASCII, without a line break that matters:
    // `next` sets the position anew after one.
    position_.col += ascii.size();
    return true;
  }

  std::string_view taken_since(std::string_view mark) const {
    // `mark` is an earlier `rest_`. Both end where the source ends, so the difference in size is
    // what was read in between.
    return mark.substr(0, mark.size() - rest_.size());
  }

  Result<Token> number() {
    const std::string_view mark = rest_;
    if (accept(".")) {
      take_while(is_ascii_digit);
    } else {
      // Takes every dot, so `1.2.3` is reported as one invalid number instead of being split in
      // two.
      take_while([](char32_t c) { return is_ascii_digit(c) || c == '.'; });
      // An e right after the digits is always taken as an exponent, so `3eq` fails as "3e" and
      // needs a space before `eq`.
      if (accept("e") || accept("E")) {
        if (!accept("+")) accept("-");
        take_while(is_ascii_digit);
      }
    }
    const auto value = support::parse_double(taken_since(mark));
    if (!value) return error(fmt::format("invalid number: '{}'", taken_since(mark)));
    return Token{NumberLit, start_, *value};
  }

  Token word() {
    const std::string_view mark = rest_;
    // Taken without a test because `next` has checked it, and because a leading `!` is not allowed
    // further on.
    take();
    take_while([](char32_t c) { return c == '_' || c == '$' || support::is_alphanumeric(c); });
    const TokenKind kind = kind_of_word(taken_since(mark));
    return {kind, start_, 0, kind == Ident ? std::string(taken_since(mark)) : ""};
  }

  Result<Token> string() {
    std::string text;
    while (!rest_.empty()) {
      char32_t c = take();
      if (c == '"' && !accept("\"")) return Token{StringLit, start_, 0, std::move(text)};
      if (c == '\\') {
        TRY_ASSIGN(c, escape());
      }
      support::append_utf8(text, c);
    }
    return error("unterminated string literal");
  }

  Result<char32_t> escape() {
    constexpr std::string_view kCutShort = "unterminated unicode escape in string literal";
    if (rest_.empty()) return error(kCutShort);
    const char32_t letter = take();
    if (letter != 'u' && letter != 'U') {
      return error(fmt::format("unsupported escape sequence '\\{}' in string literal",
                               support::to_utf8(letter)));
    }
    const std::string_view mark = rest_;
    char32_t code = 0;
    for (int digits = letter == 'u' ? 4 : 8; digits > 0; --digits) {
      if (rest_.empty()) return error(kCutShort);
      const char32_t c = take();
      const auto value = support::hex_digit_value(c);
      if (!value) {
        return error(fmt::format("invalid unicode escape digit '{}'", support::to_utf8(c)));
      }
      code = code << 4 | *value;
    }
    // Refuses surrogates such as D800 and values above 10FFFF, which have no UTF-8 form.
    if (support::is_scalar_value(code)) return code;
    return error(fmt::format("invalid unicode codepoint U+{}", taken_since(mark)));
  }

  std::string_view rest_;
  Position position_;
  Position start_;  // of the token being read
};

}  // namespace

std::string_view debug_text(TokenKind kind) { return kNames[kind]; }

std::string debug_text(const Token& token) {
  const std::string_view name = debug_text(token.kind);
  if (token.kind == NumberLit) {
    return fmt::format("{}({})", name, support::format_real(token.number));
  }
  // Depends on NumberLit, StringLit and Ident being declared first; later kinds are told apart by
  // name alone.
  if (token.kind > Ident) return std::string(name);
  return fmt::format("{}({})", name, support::debug_quoted(token.text));
}

Result<std::vector<Token>> tokenize(std::string_view source) {
  Lexer lexer(source);
  std::vector<Token> tokens;
  // The Eof token is kept, so a successful result is never empty and ends with it, even for an
  // empty source.
  do {
    TRY_ASSIGN(tokens.emplace_back(), lexer.next());
  } while (tokens.back().kind != Eof);
  return tokens;
}

}  // namespace formcalc_interpreter::lexer
