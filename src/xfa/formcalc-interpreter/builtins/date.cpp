// Dates to and from day numbers. Text that is no date gives 0.

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/number_text.h"
#include "base/support/split.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"
#include "xfa/formcalc-interpreter/builtins/builtin.h"
#include "xfa/formcalc-interpreter/builtins/calendar.h"
#include "xfa/formcalc-interpreter/builtins/clock.h"

namespace formcalc_interpreter::builtins {
namespace {

using Day = std::optional<int64_t>;

// It is the default for reading as well as for writing. As it contains "MMM", Date2Num without a
// picture expects the month as a name.
constexpr std::string_view kDatePicture = "MMM D, YYYY";

std::optional<int> integer(std::string_view text) { return support::parse_integer<int>(text); }

// Two digits stand for 1930 to 2029.
std::optional<int> year_in_full(std::string_view text) {
  const auto year = integer(text);
  // An empty year is less than 0, so it is returned here and not dereferenced below. "29" becomes
  // 2029, "30" becomes 1930, and "1999" stays.
  if (year < 0 || year > 99) return year;
  return *year + (*year < 30 ? 2000 : 1900);
}

// YYYY, YYYYMM or YYYYMMDD, with anything but digits between the parts, and a time after "T".
Day parse_iso_date_string(std::string_view text) {
  std::string digits;
  for (const char c : text.substr(0, text.find('T'))) {
    if (support::is_ascii_digit(c)) {
      // A part may only end after 4, 6 or 8 digits. "2020-1-2" has 5 at its second hyphen and is
      // refused, as its digits could no longer be told apart.
      digits += c;
    } else if (digits.size() % 2 != 0 || digits.size() == 2) {
      return std::nullopt;
    }
  }
  if (digits.size() != 4 && digits.size() != 6 && digits.size() != 8) return std::nullopt;
  // This fills in a missing month and day with 01, and a full date ignores it. "2020-01T10:00"
  // leaves 202001, which becomes 2020010101, and the first eight digits are 1 January 2020.
  digits += "0101";
  const std::string_view all = digits;
  return day_number_from_ymd(integer(all.substr(0, 4)), integer(all.substr(4, 2)),
                             integer(all.substr(6, 2)));
}

// Takes the next word off the front of `text`, together with the separators before it and the one
// that ends it. The result is a view into the same characters, and is empty if no word is left.
std::string_view pop_word(std::string_view& text) {
  const auto parts_words = [](char32_t c) { return c == ',' || support::is_whitespace(c); };
  std::string_view word;
  while (!text.empty()) {
    // Taken before the pop, so that it still begins at the first character of the word. For "2,
    // 2020" the pop leaves 6 of 7 bytes, and the word is the 1 byte between.
    const std::string_view from = word.empty() ? text : std::string_view(word.begin(), text.end());
    if (!parts_words(support::pop_code_point(text))) {
      word = from.substr(0, from.size() - text.size());
    } else if (!word.empty()) {
      break;
    }
  }
  return word;
}

// "Jan 2, 2020" or "2 January 2020"
Day parse_with_month_name(std::string_view text) {
  // Each call moves `text` on, so the three must run in this order. Words after the third are
  // ignored.
  const std::string_view first = pop_word(text);
  const std::string_view second = pop_word(text);
  const auto year = year_in_full(pop_word(text));
  // The words decide the order, not the picture. If neither is a month, the lookup below is empty
  // and so is the date.
  if (const auto month = lookup_month(first)) {
    return day_number_from_ymd(year, month, integer(second));
  }
  return day_number_from_ymd(year, lookup_month(second), integer(first));
}

// The picture only tells the order of the parts.
Day parse_numeric(std::string_view text, std::string_view picture) {
  const auto parts = support::split(text, "-/.", 4);
  if (parts.size() != 3) return parse_iso_date_string(text);
  // A first part of four characters is the year whatever the picture says. It is read as it
  // stands, where year_in_full would move a small year such as "0050" to 1950.
  if (picture.starts_with('Y') || parts[0].size() == 4) {
    const auto year = parts[0].size() == 4 ? integer(parts[0]) : year_in_full(parts[0]);
    return day_number_from_ymd(year, integer(parts[1]), integer(parts[2]));
  }
  // The month is the other one of the first two parts. "02.01.20" with "DD.MM.YY" has its day at 0
  // and its month at 1, so it is 2 January 2020.
  const size_t day = picture.starts_with('D') ? 0 : 1;
  return day_number_from_ymd(year_in_full(parts[2]), integer(parts[1 - day]), integer(parts[day]));
}

// 31 December 1899 is day 0 as well, and earlier dates give negative numbers.
Value or_zero(Day day) { return static_cast<double>(day.value_or(0)); }

Result<Value> builtin_date(const Arguments&) {
  TRY_ASSIGN(const auto now, time_since_1970());
  return or_zero(std::chrono::floor<std::chrono::days>(now).count() + kDayOf1970);
}

Result<Value> builtin_datefmt(const Arguments& args) {
  constexpr std::string_view kStyles[] = {kDatePicture, "M/D/YY", kDatePicture, "MMMM D, YYYY",
                                          "EEEE, MMMM D, YYYY"};
  // A style outside 0 to 4 falls back to style 0, and `count` has already made a negative one 0.
  return kStyles[args.count(0) < std::size(kStyles) ? args.count(0) : 0];
}

Result<Value> builtin_date2num(const Arguments& args) {
  const std::string text = args.text(0);
  const std::string picture = args.text(1, kDatePicture);
  // "MMMM" contains "MMM" too. Only the numeric form needs trimming, as pop_word skips leading
  // whitespace.
  return or_zero(support::contains(picture, "MMM") ? parse_with_month_name(text)
                                                   : parse_numeric(support::trim(text), picture));
}

Result<Value> builtin_num2date(const Arguments& args) {
  // Days before 1900 give empty text here, although fill_date_picture could write them. A day
  // after the year 9999 also ends as empty text, through `value_or`.
  if (args.whole(0) < 1) return std::string();
  return fill_date_picture(args.text(1, kDatePicture), args.whole(0)).value_or("");
}

Result<Value> builtin_isodate2num(const Arguments& args) {
  return or_zero(parse_iso_date_string(args.text(0)));
}

// The third number is 0 for Date and DateFmt, so they run even when given a null. The others keep
// the default, and a null argument makes their result null.
constexpr Builtin kDateBuiltins[] = {
    {"Date", builtin_date, 0, 0, 0, "DateGMT"},
    {"DateFmt", builtin_datefmt, 0, 2, 0, "LocalDateFmt"},
    {"Date2Num", builtin_date2num, 1, 3},
    {"Num2Date", builtin_num2date, 1, 3},
    {"IsoDate2Num", builtin_isodate2num, 1, 1},
};

}  // namespace

Family date_builtins() { return kDateBuiltins; }

}  // namespace formcalc_interpreter::builtins
