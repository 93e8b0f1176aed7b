/*
 * Turns calendar dates into day numbers and day numbers into text, with the English names that
 * both directions need. std::chrono does the calendar arithmetic in days since 1970, and
 * kDayOf1970 shifts its count to and from day numbers. The first and last day are worked out with
 * the same conversion that parsing uses, so the range accepted for printing matches the years
 * accepted for parsing.
 */
#include "xfa/formcalc-interpreter/builtins/calendar.h"

#include <fmt/core.h>

#include <algorithm>
#include <chrono>

#include "base/support/ascii.h"

namespace formcalc_interpreter::builtins {
namespace {

namespace chrono = std::chrono;

constexpr std::string_view kMonths[] = {"January",   "February", "March",    "April",
                                        "May",       "June",     "July",     "August",
                                        "September", "October",  "November", "December"};
// Sunday is first because `c_encoding` numbers it 0.
constexpr std::string_view kWeekdays[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                          "Thursday", "Friday", "Saturday"};

// 1 January 1970 counts 0 and gives 25568. 1 January 1900 counts -25567 and gives 1.
constexpr int64_t day_number_of(chrono::year_month_day date) {
  return chrono::sys_days(date).time_since_epoch().count() + kDayOf1970;
}

constexpr int64_t kFirstDay = day_number_of(chrono::year(1) / 1 / 1);
constexpr int64_t kLastDay = day_number_of(chrono::year(9999) / 12 / 31);

}  // namespace

std::optional<int64_t> day_number_from_ymd(std::optional<int> year, std::optional<int> month,
                                           std::optional<int> day) {
  // An empty optional is less than any number.
  if (year < 1 || year > 9999 || month < 1 || month > 12 || day < 1 || day > 31) return {};
  // The ranges are checked first because chrono's month and day cannot hold an arbitrary int. What
  // is left for `ok` is a day that its month lacks, such as 30 February.
  const chrono::year_month_day date = chrono::year(*year) / *month / *day;
  return date.ok() ? std::optional(day_number_of(date)) : std::nullopt;
}

std::optional<int> lookup_month(std::string_view name) {
  using support::equals_ignoring_ascii_case;
  // Four letters are neither the short form nor the full name, so the loop would miss it.
  if (equals_ignoring_ascii_case(name, "Sept")) return 9;
  for (int number = 1; const std::string_view month : kMonths) {
    // A name of three letters is compared with the first three of each month, any other with the
    // whole, so "Janu" matches nothing.
    if (equals_ignoring_ascii_case(name, name.size() == 3 ? month.substr(0, 3) : month)) {
      return number;
    }
    ++number;
  }
  return std::nullopt;
}

std::optional<std::string> fill_date_picture(std::string_view picture, int64_t day_number) {
  // This must precede the subtraction, which would overflow near the lowest int64.
  if (day_number < kFirstDay || day_number > kLastDay) return std::nullopt;
  const chrono::sys_days days{chrono::days(day_number - kDayOf1970)};
  const chrono::year_month_day date(days);
  const int year = static_cast<int>(date.year());
  const auto month = static_cast<unsigned>(date.month());
  const auto day = static_cast<unsigned>(date.day());

  // The longer symbols first.
  const std::pair<std::string_view, std::string> symbols[] = {
      {"EEEE", std::string(kWeekdays[chrono::weekday(days).c_encoding()])},
      {"MMMM", std::string(kMonths[month - 1])},
      {"MMM", std::string(kMonths[month - 1].substr(0, 3))},
      {"MM", fmt::format("{:02}", month)},
      {"M", std::to_string(month)},
      {"YYYY", fmt::format("{:04}", year)},
      {"YY", fmt::format("{:02}", year % 100)},
      {"DD", fmt::format("{:02}", day)},
      {"D", std::to_string(day)}};

  std::string out;
  // One pass from left to right. Filled-in text is not scanned again, so the "M" of "March" stays.
  // With day 5, "DDD" is read as "DD" and "D" and gives "055".
  while (!picture.empty()) {
    // The first letter settles most, which counts in a picture of many megabytes.
    const auto* symbol = std::ranges::find_if(symbols, [&](const auto& candidate) {
      return picture[0] == candidate.first[0] && picture.starts_with(candidate.first);
    });
    const bool found = symbol != std::end(symbols);
    out += found ? symbol->second : picture.substr(0, 1);
    picture.remove_prefix(found ? symbol->first.size() : 1);
  }
  return out;
}

}  // namespace formcalc_interpreter::builtins
