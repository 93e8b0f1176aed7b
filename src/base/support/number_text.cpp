/*
 * Turns text into floating-point numbers and back with std::from_chars and std::to_chars, which
 * ignore the locale, and settles what those leave open. Reading takes off the sign, parses the
 * rest, and lets the decimal magnitude decide whether a number out of range becomes infinity or
 * zero. Writing uses fixed notation up to the end of the exact integers, and beyond it pads the
 * shortest digits with zeros.
 */
#include "base/support/number_text.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace support {
namespace {

// Room for any double in fixed notation.
constexpr size_t kLongestNumber = 352;

// For an unsigned number that is out of range: is it huge rather than tiny?
bool is_huge(std::string_view text) {
  const size_t e = text.find_first_of("eE");
  const std::string_view digits = text.substr(0, e);
  const auto point = static_cast<int64_t>(std::min(digits.find('.'), digits.size()));
  // Where the point lies relative to the first nonzero digit: "250" gives 3 - 0 = 3, "0.01" gives
  // 1 - 3 = -2.
  const int64_t magnitude = point - static_cast<int64_t>(digits.find_first_not_of("0."));
  if (e == std::string_view::npos) return magnitude > 0;
  const auto exponent = parse_integer<int32_t>(text.substr(e + 1));
  // An exponent too long even for int32_t outweighs the digits, so its sign decides. from_chars
  // has accepted the syntax by now, so a character does follow the "e".
  return exponent ? magnitude + *exponent > 0 : text[e + 1] != '-';
}

template <typename T>
std::optional<T> parse_real(std::string_view text) {
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  // from_chars would take a second sign, and a payload after "nan".
  if (text.starts_with('-') || text.ends_with(')')) return std::nullopt;
  T value{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error == std::errc::invalid_argument || end != text.data() + text.size()) return std::nullopt;
  if (error == std::errc::result_out_of_range) {
    value = is_huge(text) ? std::numeric_limits<T>::infinity() : 0;
  }
  return negative ? -value : value;
}

template <typename T>
std::string shortest(T value) {
  if (std::isnan(value)) return "NaN";
  char buffer[kLongestNumber];
  const auto spell = [&](std::chars_format format) {
    return std::string(buffer, std::to_chars(buffer, std::end(buffer), value, format).ptr);
  };
  // 2^53 for double, 2^24 for float.
  constexpr T kEndOfExactIntegers = uint64_t{1} << std::numeric_limits<T>::digits;
  if (std::abs(value) < kEndOfExactIntegers || std::isinf(value)) {
    return spell(std::chars_format::fixed);
  }
  // Fixed notation would spell out the exact value where zeros do as well.
  std::string text = spell(std::chars_format::scientific);
  const size_t mark = text.find('e');
  // Never negative here, as the value is at least 2^24; parse_integer drops the "+" of "e+23".
  const size_t exponent = parse_integer<size_t>(text.substr(mark + 1)).value();
  text.resize(mark);
  std::erase(text, '.');
  // One digit stands before the point, and a minus sign takes one more place: -1.25e15 leaves
  // "-125", padded to 15 + 2 = 17 characters.
  text.resize(exponent + (value < 0 ? 2 : 1), '0');
  return text;
}

std::string with_decimals(std::string number) {
  // The letters of "inf" and "NaN" keep them from getting a suffix.
  if (number.find_first_not_of("-0123456789") == std::string::npos) number += ".0";
  return number;
}

}  // namespace

std::optional<double> parse_double(std::string_view text) { return parse_real<double>(text); }
std::optional<float> parse_float(std::string_view text) { return parse_real<float>(text); }

std::string format_shortest(double value) { return shortest(value); }
std::string format_shortest(float value) { return shortest(value); }
std::string format_real(double value) { return with_decimals(shortest(value)); }
std::string format_real(float value) { return with_decimals(shortest(value)); }

void append_decimal(std::string& out, double value, int decimals) {
  char buffer[kLongestNumber];
  const auto written = std::to_chars(buffer, std::end(buffer), std::isfinite(value) ? value : 0.0,
                                     std::chars_format::fixed, decimals);
  std::string_view text(buffer, written.ptr);
  // Without decimals the zeros at the end count: "100" would shrink to "1".
  if (decimals > 0) {
    text = text.substr(0, text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.remove_suffix(1);
  }
  out += text == "-0" ? "0" : text;
}

}  // namespace support
