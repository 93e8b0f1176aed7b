// Building, cutting and searching text. Positions count characters, from 1.

#include <fmt/core.h>

#include <algorithm>
#include <atomic>

#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "xfa/formcalc-interpreter/builtins/builtin.h"
#include "xfa/formcalc-interpreter/builtins/clock.h"
#include "xfa/formcalc-interpreter/builtins/rounding.h"

namespace formcalc_interpreter::builtins {
namespace {

using support::count_code_points;
using support::first_code_points;

// Builds, cuts and searches UTF-8 text, and makes identifiers. The cutting functions turn
// character positions into byte offsets through characters_before and without_first, so a cut
// never falls inside a character. Concat, Replace, Space and Str ask the budget for room before
// they build their text, and TRY hands a refusal back to the caller.
std::string_view without_first(std::string_view text, size_t count) {
  return text.substr(first_code_points(text, count).size());
}

// The characters before a position, which is moved into the text if it lies outside.
size_t characters_before(std::string_view text, size_t position) {
  // The lower bound of 1 keeps the subtraction from wrapping for position 0 or an empty text. In
  // "abc", position 2 gives 1, and position 9 becomes 3 and gives 2.
  return std::max<size_t>(std::min(position, count_code_points(text)), 1) - 1;
}

Result<Value> builtin_at(const Arguments& args) {
  const std::string text = args.text(0);
  const std::string search = args.text(1);
  if (search.empty()) return 1.0;
  const auto offset = support::find(support::as_bytes(text), search);
  // The search yields a byte offset, so the characters before it are counted: in "äb", "b" is at
  // byte 2 but at position 2 only because one character precedes it. Not found is 0, which no
  // position uses.
  return offset ? static_cast<double>(count_code_points({text.data(), *offset}) + 1) : 0.0;
}

Result<Value> builtin_concat(const Arguments& args) {
  // The result is null only if every argument is; a single present value makes it a text.
  if (std::ranges::all_of(args.values, &Value::is_null)) return Value();
  std::string joined;
  for (const Value& value : args.values) {
    const std::string text = value.to_string_val();
    // Asked before appending, so that a text beyond the limit is never assembled.
    TRY(args.budget.check_room(joined.size() + text.size()));
    joined += text;
  }
  return joined;
}

Result<Value> builtin_left(const Arguments& args) {
  return first_code_points(args.text(0), args.count(1));
}

Result<Value> builtin_len(const Arguments& args) {
  return static_cast<double>(count_code_points(args.text(0)));
}

Result<Value> builtin_right(const Arguments& args) {
  const std::string text = args.text(0);
  const size_t length = count_code_points(text);
  // The minimum keeps the unsigned subtraction from wrapping: asking for 5 characters of "abc"
  // skips none, asking for 2 skips one and leaves "bc".
  return Value(without_first(text, length - std::min(length, args.count(1))));
}

Result<Value> builtin_substr(const Arguments& args) {
  const std::string text = args.text(0);
  // From position 3 of "abcdef" two characters are skipped, and a count of 2 then takes "cd".
  const auto rest = without_first(text, characters_before(text, args.count(1)));
  return Value(first_code_points(rest, args.count(2)));
}

Result<Value> builtin_stuff(const Arguments& args) {
  std::string text = args.text(0);
  const auto rest = without_first(text, characters_before(text, args.count(1)));
  // The difference in sizes is the byte offset where the rest begins. That rest is a view into the
  // text being changed, so it must not be used after this call. Position 3, count 2 and "X" turn
  // "abcdef" into "abXef".
  text.replace(text.size() - rest.size(), first_code_points(rest, args.count(2)).size(),
               args.text(3));
  return text;
}

Result<Value> builtin_lower(const Arguments& args) { return support::to_lowercase(args.text(0)); }
Result<Value> builtin_upper(const Arguments& args) { return support::to_uppercase(args.text(0)); }
Result<Value> builtin_ltrim(const Arguments& args) { return support::trim_start(args.text(0)); }
Result<Value> builtin_rtrim(const Arguments& args) { return support::trim_end(args.text(0)); }

Result<Value> builtin_replace(const Arguments& args) {
  const std::string text = args.text(0);
  const std::string search = args.text(1);
  const std::string replacement = args.text(2);
  // The empty text is found at the start and after every character.
  std::string result = search.empty() ? replacement : "";
  // Each pass copies up to the match and adds the replacement. With an empty search each character
  // counts as a match, so "ab" with "-" becomes "-a-b-".
  for (std::string_view rest = text; !rest.empty();) {
    const auto found = search.empty() ? first_code_points(rest, 1).size()
                                      : support::find(support::as_bytes(rest), search);
    if (!found) return result.append(rest);
    TRY(args.budget.check_room(result.size() + *found + replacement.size()));
    // Deleting matches need not make the result longer, so room alone would not account for the
    // passes.
    TRY(args.budget.charge_work());
    result.append(rest.substr(0, *found)).append(replacement);
    // Steps past the match, so matches do not overlap and a replacement is not searched again:
    // "aa" to "b" turns "aaa" into "ba".
    rest.remove_prefix(*found + search.size());
  }
  return result;
}

Result<Value> builtin_space(const Arguments& args) {
  TRY(args.budget.check_room(args.count(0)));
  return std::string(args.count(0), ' ');
}

Result<Value> builtin_str(const Arguments& args) {
  const size_t width = args.count(1, 10);
  TRY(args.budget.check_room(width));
  const std::string text = fixed_text(args.number(0), std::min(args.count(2), kMaxPlaces));
  // A number that does not fit is not cut, which would show a wrong value: 12345.678 with width 6
  // and 2 decimals gives six asterisks.
  if (text.size() > width) return std::string(width, '*');
  return std::string(width - text.size(), ' ') + text;
}

// Unique within the process, and no more than that.
Result<Value> builtin_uuid(const Arguments& args) {
  // Atomic, so that calls on different threads draw different counts.
  static std::atomic<uint64_t> UUID_COUNTER = 0;
  TRY_ASSIGN(const auto now, time_since_1970());
  // XOR with a constant maps different counts to different digits, so the first half alone
  // separates calls, even within one clock tick.
  std::string digits = fmt::format("{:016x}{:016x}", UUID_COUNTER++ ^ 0x9E3779B97F4A7C15,
                                   static_cast<uint64_t>(now.count()) ^ 0xD1B54A32D192ED03);
  if (args.whole(0) == 1) {
    // Inserted from back to front, so that each dash leaves the offsets still to come unchanged.
    // The groups are 8, 4, 4, 4 and 12 digits.
    for (const size_t dash : {20, 16, 12, 8}) digits.insert(dash, "-");
  }
  return digits;
}

constexpr Builtin kStringBuiltins[] = {
    {"At", builtin_at, 2, 2},
    {"Concat", builtin_concat, 1, kAny, 0},
    {"Left", builtin_left, 2, 2},
    {"Len", builtin_len, 1, 1},
    {"Lower", builtin_lower, 1, 2, 1},
    {"Ltrim", builtin_ltrim, 1, 1},
    {"Replace", builtin_replace, 2, 3, 2},
    {"Right", builtin_right, 2, 2},
    {"Rtrim", builtin_rtrim, 1, 1},
    {"Space", builtin_space, 1, 1},
    {"Str", builtin_str, 1, 3, 1},
    {"Stuff", builtin_stuff, 3, 4, 3},
    {"Substr", builtin_substr, 3, 3},
    {"Upper", builtin_upper, 1, 2, 1},
    {"Uuid", builtin_uuid, 0, 1, 0},
};

}  // namespace

Family string_builtins() { return kStringBuiltins; }

}  // namespace formcalc_interpreter::builtins
