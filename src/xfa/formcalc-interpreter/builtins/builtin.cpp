/*
 * Finds a built-in by name and calls it under the rules of its table entry. A caller gets the
 * entry from find_builtin and hands it to call_builtin with the evaluated arguments, so the
 * argument count and the leading nulls are settled here, before the function itself runs. The
 * names that only give an error have a table of their own, which is searched after the families.
 */
#include "xfa/formcalc-interpreter/builtins/builtin.h"

#include <fmt/core.h>

#include <algorithm>

#include "base/support/ascii.h"

namespace formcalc_interpreter::builtins {
namespace {

Result<Value> refuse(std::string_view section, int page, std::string_view signature) {
  return runtime_error(fmt::format("XFA Spec 3.3 §{} (p{}) TODO: {} is not fully implemented",
                                   section, page, signature));
}

// The table below lets these six take any number of arguments, nulls included, so a call reaches
// the refusal whatever it is given.
Result<Value> builtin_get(const Arguments&) { return refuse("25.8", 1143, "Get(s1)"); }
Result<Value> builtin_put(const Arguments&) { return refuse("25.8", 1146, "Put(s1, s2[, s3])"); }
Result<Value> builtin_post(const Arguments&) {
  return refuse("25.8", 1144, "Post(s1, s2[, s3[, s4[, s5]]])");
}
Result<Value> builtin_ref(const Arguments&) { return refuse("25.9", 1147, "Ref(v1)"); }
Result<Value> builtin_eval(const Arguments&) { return refuse("25.9", 1147, "Eval(...)"); }
Result<Value> builtin_parse(const Arguments&) { return refuse("25.7", 1131, "Parse(s1, s2)"); }

// Names that the language reserves. No script reaches the network or a file.
constexpr Builtin kRefused[] = {
    {"Get", builtin_get, 0, kAny, 0},   {"Put", builtin_put, 0, kAny, 0},
    {"Post", builtin_post, 0, kAny, 0}, {"Ref", builtin_ref, 0, kAny, 0},
    {"Eval", builtin_eval, 0, kAny, 0}, {"Parse", builtin_parse, 0, kAny, 0},
};

std::string expected_count(const Builtin& builtin) {
  const size_t least = builtin.least_arguments;
  const size_t most = builtin.most_arguments;
  if (most == kAny) return fmt::format("at least {}", least);
  return least == most ? std::to_string(least) : fmt::format("{} to {}", least, most);
}

}  // namespace

const Builtin* find_builtin(std::string_view name) {
  for (const Family family :
       {numeric_builtins(), string_builtins(), date_builtins(), time_builtins(), picture_builtins(),
        financial_builtins(), escape_builtins(), unit_builtins(), number_word_builtins(),
        Family(kRefused)}) {
    for (const Builtin& builtin : family) {
      if (support::equals_ignoring_ascii_case(name, builtin.name) ||
          support::equals_ignoring_ascii_case(name, builtin.alias)) {
        // This points into the family's table and not into the span, which is gone after the loop.
        return &builtin;
      }
    }
  }
  return nullptr;
}

Result<Value> call_builtin(const Builtin& builtin, std::span<const Value> values, Budget& budget) {
  // The count comes first, so `Abs(null, 1)` is an error and not null. The message uses the name
  // in the table, even if the script wrote the alias.
  if (values.size() < builtin.least_arguments || values.size() > builtin.most_arguments) {
    return fail(FormCalcError::arg_count(builtin.name, expected_count(builtin), values.size()));
  }
  // kAny asks for more than there are, so the smaller number keeps `first` within the arguments.
  // With 0 nothing is looked at, and the function sees the nulls itself.
  const auto leading = values.first(std::min(values.size(), builtin.null_propagating));
  if (std::ranges::any_of(leading, &Value::is_null)) return Value();
  return builtin.function({values, budget});
}

}  // namespace formcalc_interpreter::builtins
