/*
 * Turns a list of tokens into a tree of statements by recursive descent. `join_lines` first drops
 * the line breaks that cannot end a statement; `parse_body` then reads statements up to a
 * terminator, and expressions pass through `parse_binary`, `parse_unary` and `parse_primary`. The
 * methods share the cursor `next_` and the counters `recursion_` and `height_`, which `subtree`
 * and `grow` hold to one limit. A method for a keyword statement runs after its keyword has been
 * taken.
 */
#include "xfa/formcalc-interpreter/parser.h"

#include <fmt/core.h>

#include <algorithm>

#include "base/support/checked.h"
#include "base/support/functional.h"

namespace formcalc_interpreter::parser {
namespace {

using ast::Block;
using ast::Child;
using ast::Expr;
using lexer::Token;
using lexer::TokenKind;
using enum TokenKind;

constexpr int kMaxHeight = 500;

struct BinaryOperator {
  TokenKind token;
  ast::BinaryOp op;
  int precedence;
};

// A higher precedence binds tighter, so `1 + 2 * 3` is `1 + (2 * 3)`. Amp and And give the same
// operation.
constexpr BinaryOperator kBinaryOperators[] = {
    {Or, ast::BinaryOp::Or, 1},    {And, ast::BinaryOp::And, 2},   {Amp, ast::BinaryOp::And, 2},
    {Eq, ast::BinaryOp::Eq, 3},    {Ne, ast::BinaryOp::Ne, 3},     {Lt, ast::BinaryOp::Lt, 4},
    {Le, ast::BinaryOp::Le, 4},    {Gt, ast::BinaryOp::Gt, 4},     {Ge, ast::BinaryOp::Ge, 4},
    {Plus, ast::BinaryOp::Add, 5}, {Minus, ast::BinaryOp::Sub, 5}, {Star, ast::BinaryOp::Mul, 6},
    {Slash, ast::BinaryOp::Div, 6}};
// Has to exceed the precedences in the table, so that the operand of a sign or Not takes in no
// binary operator: `-a * b` is `(-a) * b`.
constexpr int kAboveAllBinary = 7;

// No statement ends with this.
bool wants_more(TokenKind last) {
  constexpr TokenKind kKinds[] = {Downto, ElseIf, For, Foreach, If, In, Step, Upto, Var, While};
  // Relies on the order of `TokenKind`: a kind inserted between Plus and Comma joins this range
  // and the one in `goes_on`.
  return (last >= Plus && last <= Comma && last != RParen && last != RBracket) ||
         std::ranges::find(kKinds, last) != std::end(kKinds);
}

// No statement starts with this, but for a sign, which belongs to the line before all the same.
bool goes_on(TokenKind next) {
  constexpr TokenKind kKinds[] = {Do, Downto, EndIf, In, Step, Then, Upto};
  // Not and LParen can start a statement, so `a` and `(b)` on two lines stay two statements.
  return (next >= Plus && next <= Comma && next != Not && next != LParen) ||
         std::ranges::find(kKinds, next) != std::end(kKinds);
}

// Leaves a line break only where it can end a statement.
std::vector<Token> join_lines(std::vector<Token> tokens) {
  std::vector<Token> joined;
  for (Token& token : tokens) {
    // Takes back breaks that were already kept, blank lines included, so `a`, an empty line and `+
    // b` make one expression.
    if (goes_on(token.kind)) {
      while (!joined.empty() && joined.back().kind == Newline) joined.pop_back();
    }
    // A dropped break leaves the same last token in `joined`, so the blank lines that follow it
    // are dropped as well.
    const bool is_needless =
        token.kind == Newline && !joined.empty() && wants_more(joined.back().kind);
    if (!is_needless) joined.push_back(std::move(token));
  }
  return joined;
}

Child boxed(Expr expr) { return std::make_unique<const Expr>(std::move(expr)); }

// Recursive descent over joined lines.
class Parser {
 public:
  explicit Parser(std::vector<Token> tokens) : tokens_(join_lines(std::move(tokens))) {}

  // Stops before a terminator or the end of the script.
  Result<Block> parse_body(std::initializer_list<TokenKind> terminators) {
    Block body;
    // No line break is demanded between statements. Eof ends the loop too, so a caller that needs
    // its terminator must still `expect` it.
    for (skip_newlines(); !at(Eof) && !at_any(terminators); skip_newlines()) {
      TRY_ASSIGN(Expr statement, subtree([&] { return parse_statement(); }));
      body.push_back(std::move(statement));
    }
    return body;
  }

 private:
  // Tokens

  const Token& peek(size_t ahead = 0) const {
    // Looking past the end gives the last token, which is Eof in the output of `tokenize`. An
    // empty list would make `size() - 1` wrap around, so `parse` returns before building a parser
    // for one.
    return tokens_[std::min(next_ + ahead, tokens_.size() - 1)];
  }
  bool at(TokenKind kind, size_t ahead = 0) const { return peek(ahead).kind == kind; }
  bool at_any(std::initializer_list<TokenKind> kinds) const {
    return std::ranges::find(kinds, peek().kind) != kinds.end();
  }
  // Has no bound of its own, unlike `peek`: callers first check that the current token is of a
  // kind they want, which is never Eof.
  const Token& take() { return tokens_[next_++]; }
  bool accept(TokenKind kind) { return at(kind) && (++next_, true); }
  void skip_newlines() {
    while (accept(Newline)) {
    }
  }

  tl::unexpected<FormCalcError> error(std::string_view message) const {
    return fail(FormCalcError::parse(peek().position, message));
  }
  Result<> expect(TokenKind kind) {
    if (accept(kind)) return {};
    return error(fmt::format("expected {}, got {}", debug_text(kind), debug_text(peek())));
  }
  Result<std::string> identifier(std::string_view complaint) {
    if (!at(Ident)) return error(complaint);
    return take().text;
  }

  // The tree's height is bounded, since running and freeing it recurse. `1+1+1+...` grows a tall
  // tree without any recursion here, and `((((...` the reverse, so both are counted.

  Result<Expr> subtree(support::FunctionRef<Result<Expr>()> parse) {
    if (recursion_ == kMaxHeight) return error("nesting too deep");
    ++recursion_;
    // Measures the new tree from 0, then keeps the taller of it and the trees made before it in
    // the same parent. With children of height 1 and 3, `height_` ends at 3, and the parent's
    // `node` call makes it 4.
    const int siblings = std::exchange(height_, 0);
    Result<Expr> expr = parse();
    height_ = std::max(height_, siblings);
    // Reached on failure as well, since the result is not unwrapped here.
    // `parse_if_call_or_statement` depends on this when it goes on after a failed attempt.
    --recursion_;
    return expr;
  }

  // Adds a level above the tallest tree so far, so the children must be parsed before their parent
  // is counted. Height 500 passes and 501 fails.
  Result<> grow() {
    if (++height_ > kMaxHeight) return error("nesting too deep");
    return {};
  }

  Result<Expr> node(Expr expr) {
    TRY(grow());
    return expr;
  }

  // Statements

  Result<Expr> parse_statement() {
    if (accept(Break)) return node(ast::Break{});
    if (accept(Continue)) return node(ast::Continue{});
    if (accept(Var)) return parse_var();
    if (accept(Return)) return parse_return();
    if (accept(Func)) return parse_func();
    if (accept(If)) return parse_if_call_or_statement();
    if (accept(While)) return parse_while();
    if (accept(For)) return parse_for();
    if (accept(Foreach)) return parse_foreach();

    // The target of an assignment is read as an ordinary expression, because only the Assign after
    // it tells the two kinds of statement apart.
    TRY_ASSIGN(Expr expr, parse_binary(1));
    if (!accept(Assign)) return expr;
    TRY_ASSIGN(Child value, parse_child());
    return node(ast::Assign{boxed(std::move(expr)), std::move(value)});
  }

  Result<Block> parse_closed_body(TokenKind end) {
    TRY_ASSIGN(Block body, parse_body({end}));
    TRY(expect(end));
    return body;
  }

  Result<Block> parse_loop_body(TokenKind end) {
    TRY(expect(Do));
    return parse_closed_body(end);
  }

  // Parentheses, if it starts with one, enclose the whole condition.
  Result<Child> parse_condition() {
    const bool enclosed = accept(LParen);
    TRY_ASSIGN(Child condition, parse_child());
    if (enclosed) TRY(expect(RParen));
    return condition;
  }

  Result<Expr> parse_var() {
    ast::Var var;
    TRY_ASSIGN(var.name, identifier("expected variable name"));
    TRY_ASSIGN(var.init, parse_child_if(accept(Assign)));
    return node(std::move(var));
  }

  Result<Expr> parse_return() {
    // The break after a bare `return` survives `join_lines`, as `wants_more` does not list Return.
    // Breaks before EndIf do not survive, so the closing keywords are tested too.
    const bool is_bare =
        at_any({Newline, Eof, Else, ElseIf, End, EndFor, EndFunc, EndIf, EndWhile});
    TRY_ASSIGN(Child value, parse_child_if(!is_bare));
    return node(ast::Return{std::move(value)});
  }

  Result<Expr> parse_func() {
    TRY_ASSIGN(std::string name, identifier("expected function name"));
    auto function = std::make_shared<ast::Function>();
    TRY(expect(LParen));
    // An empty list skips the loop, but a comma must be followed by another name, so `(a, )` is an
    // error.
    for (bool more = !at(RParen); more; more = accept(Comma)) {
      TRY_ASSIGN(function->params.emplace_back(), identifier("expected parameter name"));
    }
    TRY(expect(RParen));
    // Do is optional here, whereas `parse_loop_body` insists on it.
    accept(Do);
    TRY_ASSIGN(function->body, parse_closed_body(EndFunc));
    return node(ast::Func{std::move(name), std::move(function)});
  }

  // `if (a, b, c)` is the built-in function, which only its commas give away.
  Result<Expr> parse_if_call_or_statement() {
    // Tries the call first and keeps it if the list closes with at least two arguments. `if (a)
    // then` yields one, so the cursor returns to the parenthesis and the same tokens are read as a
    // condition. An error inside the attempt is discarded, and `parse_if` reports its own.
    const size_t start = next_;
    if (accept(LParen)) {
      auto args = parse_arguments();
      if (args && args->size() >= 2) return node(ast::Call{"If", *std::move(args)});
    }
    next_ = start;
    // The attempt may have raised `height_`. The enclosing `subtree` set it to 0 just before this
    // statement, so 0 restores it.
    height_ = 0;
    return parse_if();
  }

  Result<Expr> parse_if() {
    ast::If statement;
    do {
      ast::If::Branch& branch = statement.branches.emplace_back();
      TRY_ASSIGN(branch.condition, parse_condition());
      TRY(expect(Then));
      TRY_ASSIGN(branch.body, parse_body({ElseIf, Else, EndIf}));
    } while (accept(ElseIf));

    if (accept(Else)) {
      // `else if` nests a whole statement with its own EndIf, so two are needed, while `elseif`
      // adds a branch and shares one. Nothing else fits in such an else body, as the outer EndIf
      // must follow at once.
      if (accept(If)) {
        TRY_ASSIGN(statement.else_body.emplace().emplace_back(),
                   subtree([&] { return parse_if(); }));
      } else {
        TRY_ASSIGN(statement.else_body, parse_body({EndIf}));
      }
    }
    TRY(expect(EndIf));
    return node(std::move(statement));
  }

  Result<Expr> parse_while() {
    ast::While loop;
    TRY_ASSIGN(loop.condition, parse_condition());
    TRY_ASSIGN(loop.body, parse_loop_body(EndWhile));
    return node(std::move(loop));
  }

  Result<Expr> parse_for() {
    ast::For loop;
    accept(Var);
    TRY_ASSIGN(loop.variable, identifier("expected variable name in for loop"));
    TRY(expect(Assign));
    TRY_ASSIGN(loop.start, parse_child());
    loop.upto = accept(Upto);
    if (!loop.upto && !accept(Downto)) return error("expected 'upto' or 'downto' in for loop");
    TRY_ASSIGN(loop.end, parse_child());
    TRY_ASSIGN(loop.step, parse_child_if(accept(Step)));
    TRY_ASSIGN(loop.body, parse_loop_body(EndFor));
    return node(std::move(loop));
  }

  Result<Expr> parse_foreach() {
    ast::Foreach loop;
    TRY_ASSIGN(loop.variable, identifier("expected variable name in foreach"));
    TRY(expect(In));
    // A parenthesis here opens a list, so `in (a)` stores a Block of one expression and `in a`
    // stores a Child.
    if (accept(LParen)) {
      TRY_ASSIGN(loop.iterable, parse_arguments());
    } else {
      TRY_ASSIGN(loop.iterable, parse_child());
    }
    TRY_ASSIGN(loop.body, parse_loop_body(EndFor));
    return node(std::move(loop));
  }

  // Expressions

  Result<Expr> parse_expression(int lowest_precedence = 1) {
    return subtree([&] { return parse_binary(lowest_precedence); });
  }
  Result<Child> parse_child() { return parse_expression().map(boxed); }
  // A null Child is how the tree records a missing initial value, return value or loop step.
  Result<Child> parse_child_if(bool present) { return present ? parse_child() : Child(); }

  // From after the opening parenthesis through the closing one.
  Result<Block> parse_arguments() {
    Block args;
    for (bool more = !at(RParen); more; more = accept(Comma)) {
      TRY_ASSIGN(args.emplace_back(), parse_expression());
    }
    TRY(expect(RParen));
    return args;
  }

  // Folds operators of at least the given precedence into `left`. The right side is read one level
  // higher, which groups equal operators to the left: in `8 - 3 - 2` it is read at 6 and stops
  // after 3, giving `(8 - 3) - 2`.
  Result<Expr> parse_binary(int lowest_precedence) {
    TRY_ASSIGN(Expr left, parse_unary());
    for (;;) {
      const auto* found = std::ranges::find(kBinaryOperators, peek().kind, &BinaryOperator::token);
      if (found == std::end(kBinaryOperators) || found->precedence < lowest_precedence) return left;
      take();
      TRY_ASSIGN(Expr right, parse_expression(found->precedence + 1));
      TRY_ASSIGN(left,
                 node(ast::Binary{found->op, boxed(std::move(left)), boxed(std::move(right))}));
    }
  }

  Result<Expr> parse_unary() {
    if (!at_any({Minus, Plus, Not})) return parse_primary();
    const TokenKind sign = take().kind;
    const auto op = sign == Minus  ? ast::UnaryOp::Neg
                    : sign == Plus ? ast::UnaryOp::Pos
                                   : ast::UnaryOp::Not;
    TRY_ASSIGN(Expr operand, parse_expression(kAboveAllBinary));
    return node(ast::Unary{op, boxed(std::move(operand))});
  }

  Result<Expr> parse_primary() {
    if (at(NumberLit)) return node(Value(take().number));
    if (at(StringLit)) return node(Value(take().text));
    if (at(Ident)) return parse_path_or_call();
    if (accept(Null)) {
      // `null()` is the same literal as `null`; nothing may stand between the parentheses.
      if (accept(LParen)) TRY(expect(RParen));
      return node(Value());
    }
    if (!accept(LParen)) return error(fmt::format("unexpected token: {}", debug_text(peek())));
    TRY_ASSIGN(Expr inner, parse_expression());
    TRY(expect(RParen));
    return inner;
  }

  Result<Expr> parse_path_or_call() {
    using Step = ast::Path::Step;
    ast::Path path{take().text};
    // A call can follow the first name or a name joined by a single dot, so `a.b(1)` calls `a.b`.
    // After an index, `..` or `.#`, a parenthesis is left for the caller.
    for (bool is_callable = true;;) {
      if (is_callable && accept(LParen)) {
        TRY_ASSIGN(Block args, parse_arguments());
        return node(ast::Call{std::move(path.text), std::move(args)});
      }
      // Has to be worked out before the branches below take these tokens.
      is_callable = at(Dot) && at(Ident, 1);
      if (at_any({Dot, DotDot}) && at(Ident, 1)) {
        path.last_step = take().kind == Dot ? Step::Member : Step::Descendant;
        path.text.append(path.last_step == Step::Member ? "." : "..").append(take().text);
      } else if (at(Dot) && at(Hash, 1)) {
        // Without a name after it, `.#` is taken and adds nothing, so `a.#` reads as `a`.
        next_ += 2;
        if (!at(Ident)) break;
        path.last_step = Step::Member;
        path.text.append(".#").append(take().text);
      } else if (accept(LBracket)) {
        TRY(parse_index(path));
      } else {
        break;
      }
      // Steps count as levels although the path is a single node: 499 plain steps and the node
      // itself reach the limit.
      TRY(grow());
    }
    return node(std::move(path));
  }

  // Writes `[*]` and plain numbers into the text. Any other index goes to `computed` with the
  // offset where its value belongs: `a[i].b` becomes `a[].b` with offset 2. Offsets refer to the
  // text without values, so filling in one shifts those after it.
  Result<> parse_index(ast::Path& path) {
    path.last_step = ast::Path::Step::Index;
    path.text += '[';
    if (accept(Star)) {
      path.text += '*';
      path.has_wildcard = true;
    } else if (at(NumberLit) && at(RBracket, 1)) {
      path.text += std::to_string(support::saturate_cast<int64_t>(take().number));
    } else {
      // Marks a sign and a lone number, as in `[+1]` or `[-1]`, but not `[-1 + i]`. The mark stays
      // set for the whole path, and the index is still stored as computed.
      path.has_relative_index |= at_any({Plus, Minus}) && at(NumberLit, 1) && at(RBracket, 2);
      TRY_ASSIGN(Child index, parse_child());
      path.computed.push_back({path.text.size(), std::move(index)});
    }
    path.text += ']';
    return expect(RBracket);
  }

  std::vector<Token> tokens_;
  size_t next_ = 0;
  // Counts the `subtree` calls now open.
  int recursion_ = 0;
  int height_ = 0;  // of the tallest tree that the current `subtree` has made
};

}  // namespace

Result<Block> parse(std::vector<Token> tokens) {
  if (tokens.empty()) return Block();
  // With no terminators, a stray `endif` is taken for a statement and fails in `parse_primary`.
  return Parser(std::move(tokens)).parse_body({});
}

}  // namespace formcalc_interpreter::parser
