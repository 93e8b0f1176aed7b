/*
 * Runs whole scripts and compares the text of their value or error with what is expected. Tables
 * of cases cover values, error messages, access to a form and the limits on costly scripts;
 * arithmetic is also compared with Python's decimal type. `ThreeRows` stands in for a form, and
 * each case that uses it gets a new one.
 */
#include <fmt/core.h>
#include <gtest/gtest.h>

#include <map>

#include "base/fixtures/workspace.h"
#include "xfa/formcalc-interpreter/testing/run.h"

namespace formcalc_interpreter {
namespace {

// `result` is the value as text, or the whole message if the script fails.
struct Case {
  std::string_view script, result;
};

TEST(Language, ComputesValues) {
  // Some cases pack several answers into one Concat: "0401" is 0, 40 and 1, where binary rounding
  // would leave remainders. "12" comes from a function that redefines itself while running: the
  // first call still returns 1, the second 2, so 1 * 10 + 2.
  const Case cases[] = {
      {"; nothing\r\n// at all", "null"},
      {"2 + 3 *\n4 - -1 - .5", "14.5"},
      {"Concat(10.10 + 20.20, 1 / 3, 2.5e-7, 9007199254740993)",
       "30.30.3333333333333330.000000259007199254740992"},
      {"1e20", "100000000000000000000"},
      {R"(" 2 " + "abc" + null())", "2"},
      {"null * null", "null"},
      {"Concat(59.97 - 19.99 - 19.99 - 19.99, (100 / 60 - 1) * 60, 10 / 3 * 3 == 10)", "0401"},
      {"s = 0 for i = 0 upto 0.3 step 0.1 do s = s + 1 endfor", "4"},
      {R"("10" < "9" AND 10 gt "9" & "1.0" <> "1" and "1.0" == 1)", "1"},
      {"null <= null and not (null >= 0) and not (null == 0)", "1"},
      {"1 or 0 and 0", "1"},
      {R"("say ""\u0041\U0001F600""")", "say \"A😀\""},
      {"x = 1 y = 2\n+ 5 x + y", "8"},
      {"Übertrag\n= 1\n// and\n* (\n2 +\n3\n)\nÜbertrag", "5"},
      {"if (1\nand not\n0)\nthen\n7\nendif", "7"},
      {"if (0) then 1 elseif 0 then 2 endif", "0"},
      {"if (0) then 1 else if (1) then 2 endif\nendif", "2"},
      {"if(0, 1, 2)", "2"},
      {"s = 0 for var i = 10 downto 1 step 4 do s = s * 100 + i endfor", "100602"},
      {"i = 0 while (1) do i = i + 1 if i < 3 then continue endif break endwhile i", "3"},
      {R"(s = "" foreach v in "a, b,,c" do s = Concat(s, v, "|") endfor)", "a|b||c|"},
      {"for i = 1 upto 9999 do inner = i endfor Concat(i, inner)", "null"},
      {"x = 1 func f() do x = 2 endfunc func g() var x = 5 f() endfunc g() f() * 10 + x", "22"},
      {"func f(n) if n < 2 then return 1 endif n * f(n - 1) endfunc f(5)", "120"},
      {"func sum(a) 0 endfunc sum(7)", "7"},
      {"func f() func f() 2 endfunc 1 endfunc f() * 10 + f()", "12"},
      {"a.b[2].method(1)", "null"},
  };
  for (const Case& c : cases) EXPECT_EQ(run(c.script), c.result) << c.script;
}

TEST(Language, ReckonsInDecimals) {
  // Python prints 3000 rounds of four scripts, each with its exact result after a tab. The fixed
  // seed keeps the cases the same from run to run. Adding 0 after normalize turns a negative zero
  // into 0, and the "f" format avoids exponents.
  const std::string cases = fixtures::Workspace().run_python(R"py(
import random
from decimal import Decimal, ROUND_HALF_UP
random.seed(1)
amount = lambda: Decimal(random.randrange(-10**random.randrange(1, 9), 10**9)).scaleb(-2)
for _ in range(3000):
    a, b, c, n = amount(), amount(), amount(), random.randrange(1, 2000)
    rate = Decimal(n).scaleb(-4)
    for script, result in [
        (f"{a} - {b} - {c}", a - b - c),
        (f"Sum({a}, {b}, {c}) - {c} - {a}", b),
        (f"{a * n} / {n} == {a}", Decimal(1)),
        (f"Round({a} * {rate}, 2)", (a * rate).quantize(Decimal("0.01"), ROUND_HALF_UP)),
    ]:
        print(script, format(result.normalize() + 0, "f"), sep="\t"))py");
  std::string_view rest = cases;
  while (!rest.empty()) {
    const size_t end = rest.find('\n');
    const size_t tab = rest.find('\t');
    EXPECT_EQ(run(rest.substr(0, tab)), rest.substr(tab + 1, end - tab - 1)) << rest.substr(0, tab);
    // Relies on every line ending in a newline, as print writes it. Without one, `end` would be
    // npos, `end + 1` would wrap to 0 and the loop would not advance.
    rest.remove_prefix(end + 1);
  }
}

TEST(Language, SaysWhatIsWrongAndWhere) {
  const Case cases[] = {
      {"aé\r\n €", "Lexer error at line 2, col 2: unexpected character: '€'"},
      {"\"a\nb\" 3eq", "Lexer error at line 2, col 4: invalid number: '3e'"},
      {R"( "\uD800")", "Lexer error at line 1, col 2: invalid unicode codepoint U+D800"},
      {"\"open", "Lexer error at line 1, col 1: unterminated string literal"},
      {"f(a\nb)", "Parse error at line 1, col 4: expected RParen, got Newline"},
      {"null(1)", "Parse error at line 1, col 6: expected RParen, got NumberLit(1.0)"},
      {"if(x)", "Parse error at line 1, col 6: expected Then, got Eof"},
      {"a.step", "Parse error at line 1, col 2: unexpected token: Dot"},
      {"for i = 1 to", "Parse error at line 1, col 11: expected 'upto' or 'downto' in for loop"},
      {"1 / null", "Division by zero"},
      {"f() func f() endfunc", "Unknown function: f"},
      {"func f(a, b) endfunc f(1)", "Wrong number of arguments for f: expected 2, got 1"},
      {"func f() break endfunc while 1 do f() endwhile", "Runtime error: break outside of loop"},
      {"a..b = 1", "Runtime error: invalid assignment target"},
      {"for i = 1 upto 10000 do endfor", "Runtime error: for loop iteration limit exceeded"},
      {"func f() f() endfunc f()", "call depth limit exceeded (max 64 frames)"},
  };
  for (const Case& c : cases) EXPECT_EQ(run(c.script), c.result) << c.script;
}

// A form kept as a map from the full text of a path to its value. It does not parse paths, so
// computed indexes must come out exactly as the keys are spelt.
class ThreeRows : public som_bridge::SomResolver {
 public:
  Result<std::optional<Value>> resolve_path(std::string_view path) override {
    const auto found = fields.find(std::string(path));
    // Nothing means there is no such node, which differs from a node that holds null, like
    // `total`.
    return found == fields.end() ? std::nullopt : std::optional(found->second);
  }
  Result<std::vector<Value>> resolve_all(std::string_view path) override {
    // The one wildcard it knows. Any other gives an empty list, which the interpreter turns into a
    // single null.
    if (path != "row[*].amount") return std::vector<Value>();
    return std::vector{fields["row[0].amount"], fields["row[1].amount"], fields["row[2].amount"]};
  }
  Result<bool> assign_path(std::string_view path, const Value& value) override {
    // Refusing an unknown path lets the interpreter make a variable of a plain name such as `s`.
    if (!fields.contains(std::string(path))) return false;
    fields[std::string(path)] = value;
    return true;
  }
  Result<size_t> count_path_matches(std::string_view path) override {
    return fields.count(std::string(path));
  }

  // Each amount fills a different digit, so a sum shows which rows went into it: 321 means all
  // three.
  std::map<std::string, Value> fields{
      {"row[0].amount", 1.0}, {"row[1].amount", 20.0}, {"row[2].amount", 300.0}, {"total", {}}};
};

TEST(Language, ReadsAndWritesTheForm) {
  // In the case that yields 20, the index i + 1 is 2, so 300 becomes 7 and the maximum is row 1.
  // In "1001", `total` exists but has no value, `a.b` does not exist, and row 0 has a value.
  const Case cases[] = {
      {"Sum(row[*].amount, 4000)", "4321"},
      {"s = 0 for i = 0 upto 2 do s = s + row[i].amount endfor", "321"},
      {"s = 0 foreach v in (row[*].amount) do s = s + v endfor", "321"},
      {"Concat(Count(none[*]), Sum(none[*]), row[+1].amount, row[0 - 1].amount)", "0"},
      {"i = 1 row[i + 1].amount = 7 Max(row[*].amount)", "20"},
      {R"(total = 5 var total = 6 total = 7 Concat(total, Get("row[1].amount")))", "720"},
      {"Concat(Exists(total), HasValue(total), Exists(a.b), HasValue(row[0].amount))", "1001"},
      {R"(Set("a.b", 1))", "Runtime error: Set: no node found for path 'a.b'"},
      {R"(Get("http://host.invalid"))",
       "Runtime error: XFA Spec 3.3 §25.8 (p1143) TODO: Get(s1) is not fully implemented"},
  };
  for (const Case& c : cases) {
    // New for each case, since the scripts write to it.
    ThreeRows form;
    EXPECT_EQ(run(c.script, &form), c.result) << c.script;
  }
  ThreeRows form;
  run("total = 5 var total = 6 total = 7", &form);
  // The first assignment reached the form. After `var`, the name meant the variable, so 6 and 7
  // did not.
  EXPECT_EQ(form.fields["total"], Value(5.0));
}

std::string repeated(std::string_view text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

TEST(Language, StopsHostileScripts) {
  std::string call_tree = "func f0() endfunc ";
  for (int i = 1; i <= 60; ++i) {
    // Each function calls the one below twice, so f60 would call f0 2^60 times. Only 61 calls are
    // ever nested, within the limit of 64, so the budget has to stop it.
    call_tree += fmt::format("func f{0}() f{1}() f{1}() endfunc ", i, i - 1);
  }
  // Adds 400 levels of nesting. One such sum parses; three inside one another do not. Under a
  // recursive call, the parser accepts it and the limit is met while running.
  const std::string tall_sum = repeated("+1", 400);

  const std::pair<std::string, std::string_view> cases[] = {
      {call_tree + "f60()", "instruction limit exceeded (possible infinite loop)"},
      {"s = 1 while 1 do s = Concat(s, s) endwhile", "text size limit exceeded"},
      {R"(Replace(Space(1e5), "", Space(1e5)))", "text size limit exceeded"},
      {"Space(1e18)", "text size limit exceeded"},
      {"IPmt(1, 1, 1, 1e18, 1e19)", "IPmt supports at most 12000 months"},
      {repeated("(", 100'000), "nesting too deep"},
      {repeated("1+", 100'000), "nesting too deep"},
      {repeated("a.", 100'000), "nesting too deep"},
      {fmt::format("((1{0}){0}){0}", tall_sum), "nesting too deep"},
      {fmt::format("func f() f(){} endfunc f()", tall_sum), "evaluation nested too deeply"},
  };
  for (const auto& [script, ending] : cases) {
    const std::string result = run(script);
    // Compares the ending alone, since what comes before it depends on the kind of error and its
    // position.
    EXPECT_TRUE(result.ends_with(ending)) << result;
  }
}

}  // namespace
}  // namespace formcalc_interpreter
