/*
 * Reads numbers in one pass, gathering whole and fractional digits in a single integer that is
 * then scaled by a power of ten. Texts with too many digits for that integer go to a slower
 * parser. A copy of the reader runs ahead, and the caller's moves only once the token is accepted.
 */
#include "model/pdf-syntax/object/number.h"

#include <limits>

#include "base/support/ascii.h"
#include "base/support/log.h"
#include "base/support/number_text.h"

namespace pdf_syntax {
namespace {

// Indexed by the number of fraction digits, which is at most kSafeDigits, or 18, where it is used.
constexpr double POWERS_OF_10[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,
                                   1e10, 1e11, 1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19};

// Any number of this many digits fits a signed 64-bit integer.
constexpr size_t kSafeDigits = std::numeric_limits<int64_t>::digits10;

bool at_token_end(const Reader& reader) { return !is_regular(reader.peek().value_or(' ')); }

// `text` is a well-formed number with too many digits for the accumulator.
[[gnu::cold]] Number parse_long_number(std::string_view text) {
  while (text.starts_with("--")) text.remove_prefix(1);
  // Leading zeros can make a small integer long: 23 digits may still be just 7.
  if (const auto integer = support::parse_integer<int64_t>(text)) return Number::integer(*integer);
  constexpr double kLargest = std::numeric_limits<double>::max();
  // The clamp keeps the result finite, even for 400 nines.
  return Number::real(std::clamp(support::parse_double(text).value_or(0), -kLargest, kLargest));
}

}  // namespace

std::optional<Number> Number::read(Reader& reader) {
  Reader ahead = reader;
  const bool negative = ahead.forward_tag("-");
  if (negative) {
    ahead.forward_while([](uint8_t c) { return c == '-'; });
  } else {
    ahead.forward_tag("+");
  }

  uint64_t digits = 0;  // meaningless once there are more than kSafeDigits
  const auto accumulate = [&digits](uint8_t c) {
    if (!support::is_ascii_digit(c)) return false;
    digits = digits * 10 + (c - '0');
    return true;
  };
  const size_t whole_digits = ahead.forward_while(accumulate).size();
  const bool has_point = ahead.forward_tag(".");
  const size_t fraction_digits = has_point ? ahead.forward_while(accumulate).size() : 0;
  // Taken before the tail of a token like "12-34" is passed over, so that the long parser sees
  // only the number.
  const Bytes text = ahead.since(reader.position());

  if (whole_digits + fraction_digits == 0) {
    // A lone "+" is no number, and neither is "-nan", where the token goes on.
    const bool is_zero = (negative || has_point) && at_token_end(ahead);
    if (!is_zero) return std::nullopt;
  } else if (!at_token_end(ahead)) {
    // Only digits and minus signs may trail: "1.2.3" stops at its second point and is refused.
    ahead.forward_while([](uint8_t c) { return support::is_ascii_digit(c) || c == '-'; });
    if (!at_token_end(ahead)) return std::nullopt;
  }
  reader.seek(ahead.position());

  if (whole_digits + fraction_digits > kSafeDigits) {
    return parse_long_number(support::as_text(text));
  }
  const auto magnitude = static_cast<int64_t>(digits);
  if (!has_point || whole_digits + fraction_digits == 0) {
    return integer(negative ? -magnitude : magnitude);
  }
  // "34.5" has gathered 345 with one fraction digit, and 345 / 10 is 34.5.
  const double value = static_cast<double>(magnitude) / POWERS_OF_10[fraction_digits];
  // Negating the double, not the integer, keeps the sign of "-0.0".
  return real(negative ? -value : value);
}

int64_t Number::truncate(double value) {
  const auto integer = support::saturate_cast<int64_t>(value);
  if (static_cast<double>(integer) != value) {
    LOG_DEBUG("float {} was truncated to {}", value, integer);
  }
  return integer;
}

}  // namespace pdf_syntax
