// Numbers to and from text, whatever the locale.
#pragma once

#include <charconv>
#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace support {

// The whole of `text` as an integer with an optional sign. Nothing if T cannot hold it.
template <std::integral T>
std::optional<T> parse_integer(std::string_view text, int base = 10) {
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  T value{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return value;
}

// The whole of `text` as a decimal number with optional sign and exponent, or as "inf", "infinity"
// or "nan" in any case. Too large a number gives infinity, too small a one zero.
std::optional<double> parse_double(std::string_view text);
std::optional<float> parse_float(std::string_view text);

// The shortest text without an exponent that reads back as `value`: "1", "-0.25", "inf", "NaN".
std::string format_shortest(double value);
std::string format_shortest(float value);
// The same, but showing that it is no integer: "1.0".
std::string format_real(double value);
std::string format_real(float value);

// A number as PDF syntax wants it: rounded to at most `decimals` places (up to 17), without
// exponent, trailing zeros or a negative zero. What is not finite is written as 0.
void append_decimal(std::string& out, double value, int decimals = 4);

}  // namespace support
