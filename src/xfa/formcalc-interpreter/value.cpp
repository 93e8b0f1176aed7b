/*
 * Converts values between number, text and null, and orders them. `to_number`, truth and mixed
 * comparisons rest on `read_number`; comparison then goes back to the spelling, so that long digit
 * strings which round to the same double still differ.
 */
#include "xfa/formcalc-interpreter/value.h"

#include <algorithm>
#include <limits>

#include "base/support/ascii.h"
#include "base/support/number_text.h"
#include "base/support/unicode.h"
#include "xfa/formcalc-interpreter/decimals.h"

namespace formcalc_interpreter {
namespace {

// Of an account number with more digits than a double holds, and otherwise nothing.
std::string_view long_digits(std::string_view text) {
  text = support::trim(text);
  if (!std::ranges::all_of(text, support::is_ascii_digit)) return {};
  // If the text is empty or all zeros, the search gives `npos`, and the minimum removes everything
  // without overrunning.
  text.remove_prefix(std::min(text.find_first_not_of('0'), text.size()));
  return text.size() > std::numeric_limits<double>::digits10 ? text : std::string_view();
}

}  // namespace

std::optional<double> Value::read_number() const {
  if (const double* number = as_number()) return *number;
  if (const std::string* text = as_string()) return support::parse_double(support::trim(*text));
  return std::nullopt;
}

std::string Value::to_string_val() const {
  if (const auto* spelt = std::get_if<Spelt>(&value_)) return spelt->text;
  if (const double* number = as_number()) {
    // Negative zero equals 0, so it loses its sign here.
    return *number == 0 ? "0" : support::format_shortest(decimals::shown(*number));
  }
  return is_null() ? "" : *as_string();
}

std::string_view Value::spelling() const {
  if (const auto* spelt = std::get_if<Spelt>(&value_)) return spelt->text;
  return as_string() != nullptr ? *as_string() : std::string_view();
}

bool Value::has_value() const {
  const std::string* text = as_string();
  return text != nullptr ? !support::trim_start(*text).empty() : !is_null();
}

std::partial_ordering operator<=>(const Value& a, const Value& b) {
  if (a.is_null() && b.is_null()) return std::partial_ordering::equivalent;
  // Null is therefore neither equal to 0 nor less or greater; of the comparisons, only `!=` holds.
  if (a.is_null() || b.is_null()) return std::partial_ordering::unordered;
  if (a.as_string() && b.as_string()) return *a.as_string() <=> *b.as_string();

  const std::partial_ordering order = a.to_number() <=> b.to_number();
  if (std::is_neq(order)) return order;
  const std::string_view first = long_digits(a.spelling()), second = long_digits(b.spelling());
  if (first.empty() || second.empty()) return order;
  // With leading zeros gone, the longer number is the larger, and at equal length byte order is
  // numeric order.
  return std::pair(first.size(), first) <=> std::pair(second.size(), second);
}

}  // namespace formcalc_interpreter
