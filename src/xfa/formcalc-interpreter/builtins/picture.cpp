// Format, with the picture clauses num{...}, date{...} and text{...}, or what stands in the braces.

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/support/ascii.h"
#include "base/support/number_text.h"
#include "base/support/split.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "xfa/formcalc-interpreter/builtins/builtin.h"
#include "xfa/formcalc-interpreter/builtins/calendar.h"
#include "xfa/formcalc-interpreter/builtins/rounding.h"

namespace formcalc_interpreter::builtins {
namespace {

// Beyond these a double has nothing but noise to show.
constexpr size_t kMaxDecimals = 20;

struct Picture {
  std::string category;
  std::string_view body;
};

// The category is told by the symbols that no other has, if the picture does not name it.
Picture read_picture(std::string_view text) {
  const size_t brace = text.find('{');
  if (brace != std::string_view::npos && text.ends_with('}')) {
    return {support::to_ascii_lower(text.substr(0, brace)),
            text.substr(brace + 1, text.size() - brace - 2)};
  }
  const auto has_any = [&](std::string_view symbols) {
    return text.find_first_of(symbols) != std::string_view::npos;
  };
  if (support::contains(text, "YY") || support::contains(text, "MM")) return {"date", text};
  if (!has_any("Zz") && has_any("AOX0")) return {"text", text};
  return {has_any("Zz9") ? "num" : "", text};
}

bool is_digit_symbol(char c) { return c == '9' || c == 'Z' || c == 'z'; }

// "9" shows a digit; "Z" shows a leading zero as a space. Digits without a symbol go before the
// first one.
std::string fill_integer(std::string_view picture, std::string digits) {
  size_t symbols = std::ranges::count_if(picture, is_digit_symbol);
  if (symbols == 0) return std::string(picture) + digits;
  digits.insert(0, symbols - std::min(symbols, digits.size()), '0');

  std::string out;
  size_t next = 0;
  bool is_blank = false;
  for (const char c : picture) {
    if (!is_digit_symbol(c)) {
      out += c == ',' && is_blank ? ' ' : c;
      continue;
    }
    is_blank = (next == 0 || is_blank) && c != '9' && digits[next] == '0';
    const size_t count = digits.size() - next - --symbols;
    out += is_blank ? " " : digits.substr(next, count);
    next += count;
  }
  return out;
}

std::string fill_fraction(std::string_view picture, std::string_view digits) {
  std::string out(picture);
  for (size_t next = 0; char& c : out) {
    if (is_digit_symbol(c)) c = next < digits.size() ? digits[next++] : '0';
  }
  return out;
}

// What is no number stays as it is, such as the code 12E3; nothing at all is 0.
std::string format_number(std::string_view body, const std::string& value) {
  const std::string_view text = support::trim(value);
  const double x = text.empty() ? 0 : support::parse_double(text).value_or(NAN);
  if (!std::isfinite(x) || std::ranges::any_of(text, support::is_ascii_letter)) return value;
  const auto pictures = support::split(body, ".", 2);
  const size_t places =
      pictures.size() == 2 ? std::ranges::count_if(pictures[1], is_digit_symbol) : 0;

  // A double has not all digits of a long account number.
  const bool is_long = text.size() > std::numeric_limits<double>::digits10 &&
                       std::ranges::all_of(text, support::is_ascii_digit);
  const std::string rounded =
      is_long ? fmt::format("{}.", text) : fixed_text(x, std::min(places, kMaxDecimals));
  const bool is_negative = rounded.starts_with('-');
  const auto digits = support::split(std::string_view(rounded).substr(is_negative ? 1 : 0), ".");
  std::string out = fill_integer(pictures[0], std::string(digits.front()));
  if (pictures.size() == 2) out += "." + fill_fraction(pictures[1], digits.back());
  return is_negative ? "-" + std::string(support::trim_start(out)) : out;
}

// A day number, or YYYY-MM-DD with an optional time.
std::optional<int64_t> read_date(std::string_view value) {
  if (const auto number = support::parse_double(value)) {
    return std::isnan(*number) ? std::nullopt
                               : std::optional(support::saturate_cast<int64_t>(*number));
  }
  if (value.size() < 10 || value[4] != '-') return std::nullopt;
  const auto parts = support::split(value.substr(0, value.find('T')), "-", 4);
  if (parts.size() < 3) return std::nullopt;
  const auto part = [&](size_t i) { return support::parse_integer<int>(parts[i]); };
  return day_number_from_ymd(part(0), part(1), part(2));
}

std::string format_date(std::string_view body, const std::string& value) {
  const auto day = read_date(value);
  return day ? fill_date_picture(body, *day).value_or(value) : value;
}

std::string format_text(std::string_view body, std::string_view value) {
  std::string out;
  for (const char c : body) {
    if (!support::contains("09AOX", {&c, 1})) {
      out += c;
    } else if (!value.empty()) {
      support::append_utf8(out, support::pop_code_point(value));
    }
  }
  return out;
}

Result<Value> builtin_format(const Arguments& args) {
  const std::string picture = args.text(0);
  const auto [category, body] = read_picture(picture);
  const std::string value = args.text(1);
  if (category == "num") return format_number(body, value);
  if (category == "date") return format_date(body, value);
  if (category == "text") return format_text(body, value);
  return value;
}

constexpr Builtin kPictureBuiltins[] = {{"Format", builtin_format, 2, 10, 1}};

}  // namespace

Family picture_builtins() { return kPictureBuiltins; }

}  // namespace formcalc_interpreter::builtins
