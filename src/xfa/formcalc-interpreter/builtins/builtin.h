// The library of built-in functions. Each file of this folder holds one family and its table.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "base/support/checked.h"
#include "xfa/formcalc-interpreter/budget.h"
#include "xfa/formcalc-interpreter/value.h"

namespace formcalc_interpreter::builtins {

// The evaluated arguments of one call. The accessors give `absent` for one that was left out.
struct Arguments {
  double number(size_t i, double absent = 0) const {
    return i < values.size() ? values[i].to_number() : absent;
  }
  // Truncated toward zero.
  int64_t whole(size_t i, double absent = 0) const {
    return support::saturate_cast<int64_t>(number(i, absent));
  }
  // The same, and 0 if it is negative.
  size_t count(size_t i, double absent = 0) const {
    return support::saturate_cast<size_t>(whole(i, absent));
  }
  std::string text(size_t i, std::string_view absent = "") const {
    return i < values.size() ? values[i].to_string_val() : std::string(absent);
  }

  std::span<const Value> values;
  Budget& budget;
};

inline constexpr size_t kAny = SIZE_MAX;

struct Builtin {
  std::string_view name;
  Result<Value> (*function)(const Arguments&);
  size_t least_arguments;
  size_t most_arguments;
  // A null among this many leading arguments is the result, without a call of `function`.
  size_t null_propagating = kAny;
  std::string_view alias = {};
  // An argument such as `row[*].amount` stands for all of its matches.
  bool is_aggregate = false;
};

// In any case. Null if there is none of that name.
const Builtin* find_builtin(std::string_view name);
Result<Value> call_builtin(const Builtin& builtin, std::span<const Value> values, Budget& budget);

using Family = std::span<const Builtin>;
Family numeric_builtins();
Family financial_builtins();
Family string_builtins();
Family escape_builtins();
Family date_builtins();
Family time_builtins();
Family picture_builtins();
Family unit_builtins();
Family number_word_builtins();

}  // namespace formcalc_interpreter::builtins
