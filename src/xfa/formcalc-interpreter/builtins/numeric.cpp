// Arithmetic, aggregates and choices.

#include <algorithm>
#include <cmath>
#include <functional>

#include "xfa/formcalc-interpreter/builtins/builtin.h"
#include "xfa/formcalc-interpreter/builtins/rounding.h"

namespace formcalc_interpreter::builtins {
namespace {

// Implements arithmetic, aggregates over any number of arguments, and choices among them. Sum,
// Avg, Max and Min share fold, which passes over nulls, and count_present applies the same test
// for Count and Avg. The choices work on the values themselves, so what they hand back is not
// forced into a number. The table at the end ties each script name to its function and argument
// limits.
Result<Value> builtin_abs(const Arguments& args) { return std::abs(args.number(0)); }
// Rounds to the shown digits first, so that 3.0000000000000004 gives 3 and not 4.
Result<Value> builtin_ceil(const Arguments& args) {
  return std::ceil(decimals::shown(args.number(0)));
}
// As in Ceil, binary noise goes first: 2.9999999999999996 gives 3.
Result<Value> builtin_floor(const Arguments& args) {
  return std::floor(decimals::shown(args.number(0)));
}

// The cap of 12 places bounds the power of ten that round_to multiplies by.
Result<Value> builtin_round(const Arguments& args) {
  return round_to(args.number(0), std::min(args.count(1), kMaxPlaces));
}

// The result takes the sign of the first argument: Mod(-7, 3) is -1.
Result<Value> builtin_mod(const Arguments& args) {
  if (args.number(1) == 0) return fail(FormCalcError::division_by_zero());
  return decimals::remainder(args.number(0), args.number(1));
}

// Over the arguments that are not null; null if there are none.
template <typename Combine>
Value fold(const Arguments& args, Combine combine) {
  // Null stands for "nothing seen yet". The first present value is taken as it is, not combined
  // with 0, or the maximum of -5 and -2 would come out as 0.
  Value result;
  for (const Value& value : args.values) {
    if (value.is_null()) continue;
    result = result.is_null() ? value.to_number() : combine(result.to_number(), value.to_number());
  }
  return result;
}

double count_present(const Arguments& args) {
  return static_cast<double>(std::ranges::count_if(args.values, std::not_fn(&Value::is_null)));
}

Result<Value> builtin_count(const Arguments& args) { return count_present(args); }
Result<Value> builtin_sum(const Arguments& args) { return fold(args, decimals::add); }
Result<Value> builtin_max(const Arguments& args) { return fold(args, std::ranges::max); }
Result<Value> builtin_min(const Arguments& args) { return fold(args, std::ranges::min); }

// Divides by the number of values that fold really added: null, 2 and 4 give 6 / 2 = 3. Returning
// the null sum early also avoids a division by zero.
Result<Value> builtin_avg(const Arguments& args) {
  const Value sum = fold(args, decimals::add);
  return sum.is_null() ? sum : decimals::divide(sum.to_number(), count_present(args));
}

// Relies on the table's demand for exactly three arguments, as either index may be used.
Result<Value> builtin_if(const Arguments& args) {
  return args.values[args.values[0].is_true() ? 1 : 2];
}

Result<Value> builtin_choose(const Arguments& args) {
  const size_t index = args.count(0);
  // The index itself sits at 0, so the choices count from 1 without adjustment. Zero or an index
  // past the last choice gives empty text.
  return index > 0 && index < args.values.size() ? args.values[index] : std::string();
}

Result<Value> builtin_oneof(const Arguments& args) {
  const auto candidates = args.values.subspan(1);
  // A text is read as a number anew for each candidate.
  TRY(args.budget.charge_text(args.text(0).size() * candidates.size()));
  return Value::truth(std::ranges::find(candidates, args.values[0]) != candidates.end());
}

Result<Value> builtin_within(const Arguments& args) {
  // The first argument alone decides how to compare. If it reads as a number, so must the bounds;
  // otherwise all three compare as text, where "b10" lies between "b1" and "b9". Both bounds are
  // included.
  if (const auto number = args.values[0].read_number()) {
    return Value::truth(args.number(1) <= *number && *number <= args.number(2));
  }
  return Value::truth(args.text(1) <= args.text(0) && args.text(0) <= args.text(2));
}

Result<Value> builtin_hasvalue(const Arguments& args) {
  return Value::truth(args.values[0].has_value());
}

Result<Value> builtin_null(const Arguments&) { return Value(); }

// Reached only by an argument that is no path.
Result<Value> builtin_exists(const Arguments&) { return 0.0; }

// Holds the settings that the aggregates share, including no upper limit on arguments.
constexpr Builtin aggregate(std::string_view name, decltype(Builtin::function) function,
                            size_t least_arguments = 1) {
  return {name, function, least_arguments, kAny, 0, {}, true};
}

// Count is the one aggregate that may be called with no arguments; it then gives 0.
constexpr Builtin kNumericBuiltins[] = {
    aggregate("Sum", builtin_sum),
    aggregate("Avg", builtin_avg),
    aggregate("Max", builtin_max),
    aggregate("Min", builtin_min),
    aggregate("Count", builtin_count, 0),
    {"Abs", builtin_abs, 1, 1},
    {"Ceil", builtin_ceil, 1, 1},
    {"Floor", builtin_floor, 1, 1},
    {"Round", builtin_round, 1, 2},
    {"Mod", builtin_mod, 2, 2},
    {"If", builtin_if, 3, 3, 0},
    {"Choose", builtin_choose, 2, kAny, 1},
    {"Oneof", builtin_oneof, 2, kAny, 0},
    {"Within", builtin_within, 3, 3, 1},
    {"HasValue", builtin_hasvalue, 1, 1, 0},
    {"Null", builtin_null, 0, kAny},
    {"Exists", builtin_exists, 1, 1, 0},
};

}  // namespace

Family numeric_builtins() { return kNumericBuiltins; }

}  // namespace formcalc_interpreter::builtins
