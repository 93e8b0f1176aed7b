#include "xfa/formcalc-interpreter/value.h"

#include <algorithm>
#include <limits>

#include "base/support/number_text.h"
#include "base/support/unicode.h"
#include "xfa/formcalc-interpreter/decimals.h"

namespace formcalc_interpreter {

std::optional<double> Value::read_number() const {
  if (const double* number = as_number()) return *number;
  if (const std::string* text = as_string()) return support::parse_double(support::trim(*text));
  return std::nullopt;
}

std::string Value::to_string_val() const {
  if (const auto* spelt = std::get_if<Spelt>(&value_)) return spelt->text;
  if (const double* number = as_number()) {
    return *number == 0 ? "0" : support::format_shortest(decimals::shown(*number));
  }
  return is_null() ? "" : *as_string();
}

bool Value::has_value() const {
  const std::string* text = as_string();
  return text != nullptr ? !support::trim_start(*text).empty() : !is_null();
}

std::partial_ordering operator<=>(const Value& a, const Value& b) {
  if (a.is_null() && b.is_null()) return std::partial_ordering::equivalent;
  if (a.is_null() || b.is_null()) return std::partial_ordering::unordered;
  if (a.as_string() && b.as_string()) return *a.as_string() <=> *b.as_string();

  const std::partial_ordering order = a.to_number() <=> b.to_number();
  const auto* first = std::get_if<Value::Spelt>(&a.value_);
  const auto* second = std::get_if<Value::Spelt>(&b.value_);
  if (std::is_neq(order) || first == nullptr || second == nullptr) return order;
  // Two account numbers can differ in digits that no double has.
  constexpr size_t kDigits = std::numeric_limits<double>::digits10;
  const bool are_long = std::min(first->text.size(), second->text.size()) > kDigits;
  return are_long ? first->text <=> second->text : order;
}

}  // namespace formcalc_interpreter
