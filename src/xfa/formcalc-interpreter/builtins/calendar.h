// Day numbers: day 1 is 1 January 1900, in the Gregorian calendar of the years 1 to 9999.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace formcalc_interpreter::builtins {

inline constexpr int64_t kDayOf1970 = 25568;

// Nothing if a part is missing or the date does not exist.
std::optional<int64_t> day_number_from_ymd(std::optional<int> year, std::optional<int> month,
                                           std::optional<int> day);

// From 1 to 12, for an English name or its abbreviation in any case.
std::optional<int> lookup_month(std::string_view name);

// The picture with its symbols (D, DD, M to MMMM, YY, YYYY and EEEE) filled in. Nothing for a day
// outside the calendar.
std::optional<std::string> fill_date_picture(std::string_view picture, int64_t day_number);

}  // namespace formcalc_interpreter::builtins
