// Times of day to and from time numbers: the milliseconds since midnight UTC, plus one. Text that
// is no time gives 0.

#include <fmt/core.h>

#include <algorithm>

#include "base/support/ascii.h"
#include "base/support/number_text.h"
#include "base/support/split.h"
#include "base/support/unicode.h"
#include "xfa/formcalc-interpreter/builtins/builtin.h"
#include "xfa/formcalc-interpreter/builtins/clock.h"

namespace formcalc_interpreter::builtins {
namespace {

using support::contains;

// Reads written times into numbers and writes numbers back as times. parse_time_string peels the
// text from the outside in: the date before "T", then the zone, then AM or PM, until split_clock
// gets bare digits. Only then are the ranges checked and the offset applied, wrapped into one day.
// Writing goes through Num2Time, which undoes the added one and lays out the UTC time.
constexpr int64_t kMillisecondsPerDay = 86'400'000;
// Serves both as the first style of TimeFmt and as the picture Num2Time falls back on.
constexpr std::string_view kTimePicture = "h:MM:SS A";

std::optional<uint64_t> natural(std::string_view text) {
  return support::parse_integer<uint64_t>(text);
}

std::string digits_of(std::string_view text) {
  std::string digits(text);
  std::erase_if(digits, [](char c) { return !support::is_ascii_digit(c); });
  return digits;
}

// Also trims what stood before the suffix; the text changes only on a match.
bool remove_suffix(std::string_view& text, std::string_view suffix) {
  if (!text.ends_with(suffix)) return false;
  text = support::trim_end(text.substr(0, text.size() - suffix.size()));
  return true;
}

// In minutes east. What is not a sign with hh or hhmm counts as 0.
int64_t parse_timezone_offset(std::string_view zone) {
  const std::string digits = digits_of(zone);
  const bool is_west = zone.starts_with('-');
  // The check on length also guarantees the two digits that the next statement reads without
  // testing. "+05:30" becomes 0530 and gives 330; "-0800" gives -480.
  if ((!is_west && !zone.starts_with('+')) || (digits.size() != 2 && digits.size() != 4)) return 0;
  const auto minutes = static_cast<int64_t>(*natural(digits.substr(0, 2)) * 60 +
                                            natural(digits.substr(2)).value_or(0));
  return is_west ? -minutes : minutes;
}

// Removes the zone from the end of the text, and returns its offset.
int64_t pop_zone(std::string_view& text) {
  if (remove_suffix(text, "Z")) return 0;
  std::string_view zone;
  // Looked for before a bare sign, so that "10:30 GMT+02:00" leaves "10:30" and the zone "+02:00".
  if (const size_t marker = text.find(" GMT"); marker != std::string_view::npos) {
    zone = support::trim(text.substr(marker + 4));
    text = support::trim(text.substr(0, marker));
  } else if (const size_t sign = text.find_last_not_of("0123456789:.");
             sign != std::string_view::npos && (text[sign] == '+' || text[sign] == '-')) {
    // The sign stays with the zone, as parse_timezone_offset needs it. In "10:30 PM" the last
    // character that is no digit, colon or dot is "M", so nothing is cut.
    zone = text.substr(sign);
    text = text.substr(0, sign);
  }
  return parse_timezone_offset(zone);
}

// What follows the last "T" that is not that of " GMT".
std::string_view time_part(std::string_view text) {
  // Goes from the end, so "2024-01-02T10:30 GMT" passes over the "T" of the zone and yields "10:30
  // GMT".
  for (size_t end = text.size(); end > 0; --end) {
    const std::string_view head = text.substr(0, end);
    if (head.ends_with('T') && !head.ends_with(" GMT")) return text.substr(end);
  }
  return text;
}

struct ClockFields {
  // Has no default, unlike minute and second: an empty hour is how split_clock reports digits it
  // cannot divide.
  std::string hour;
  std::string minute = "0";
  std::string second = "0";
  std::string fraction;
};

// "10:30:15.5" or "103015.5". Missing fields are 0.
ClockFields split_clock(std::string_view text) {
  ClockFields fields;
  if (contains(text, ":")) {
    const auto parts = support::split(text, ":", 4);
    fields.hour = parts[0];
    fields.minute = parts[1];
    if (parts.size() == 2) return fields;
    const auto seconds = support::split(parts[2], ".", 2);
    fields.second = seconds[0];
    if (seconds.size() == 2) fields.fraction = seconds[1];
    return fields;
  }
  const auto parts = support::split(text, ".", 2);
  const std::string digits = digits_of(parts[0]);
  if (digits.size() != 2 && digits.size() != 4 && digits.size() != 6) return fields;
  // The zeros fill the missing fields: "1030" becomes "10300000", read as 10, 30 and 00.
  const std::string padded = digits + "0000";
  return {padded.substr(0, 2), padded.substr(2, 2), padded.substr(4, 2),
          parts.size() == 2 ? digits_of(parts[1]) : ""};
}

std::optional<int64_t> parse_time_string(std::string_view written) {
  std::string upper(time_part(support::trim(written)));
  for (char& c : upper) c = support::to_ascii_upper(c);
  std::string_view text = upper;
  // The zone comes off first because it follows AM or PM, which are matched only at the very end.
  const int64_t offset = pop_zone(text);
  const bool is_am = remove_suffix(text, " AM");
  const bool is_pm = !is_am && remove_suffix(text, " PM");

  const ClockFields fields = split_clock(text);
  auto hour = natural(fields.hour);
  const auto minute = natural(fields.minute);
  const auto second = natural(fields.second);
  // Padding before cutting gives milliseconds: "5" becomes 500, "12345" becomes 123, and no
  // fraction is 0.
  const auto millisecond = natural((fields.fraction + "000").substr(0, 3));
  if (!hour || !minute || !second || !millisecond) return std::nullopt;
  if (*hour > 23 || *minute > 59 || *second > 59) return std::nullopt;
  // 12 AM is hour 0, while 12 PM stays 12, which is why only hours below 12 are moved.
  if (is_am && *hour == 12) hour = 0;
  if (is_pm && *hour < 12) *hour += 12;

  const auto local =
      static_cast<int64_t>(((*hour * 60 + *minute) * 60 + *second) * 1000 + *millisecond);
  // East is ahead of UTC, so the offset is subtracted. 01:00 at +02:00 gives minus one hour, and
  // as % keeps the sign, a day is added to reach 23:00.
  const int64_t utc = (local - offset * 60'000) % kMillisecondsPerDay;
  return utc < 0 ? utc + kMillisecondsPerDay : utc;
}

Result<Value> builtin_time(const Arguments&) {
  TRY_ASSIGN(const auto now, time_since_1970());
  return static_cast<double>(now / std::chrono::milliseconds(1) % kMillisecondsPerDay + 1);
}

Result<Value> builtin_timefmt(const Arguments& args) {
  constexpr std::string_view kStyles[] = {kTimePicture, "h:MM A", "HH:MM:SS", "HH:MM:SS Z",
                                          "H.MM' Uhr 'Z"};
  // A style outside the table gets the first one.
  return kStyles[args.count(0) < std::size(kStyles) ? args.count(0) : 0];
}

Result<Value> builtin_time2num(const Arguments& args) {
  // The -1 for unreadable text becomes 0, while midnight becomes 1.
  return static_cast<double>(parse_time_string(args.text(0)).value_or(-1) + 1);
}

// The picture is not followed symbol by symbol: its letters choose among a few layouts.
Result<Value> builtin_num2time(const Arguments& args) {
  // A 0 from a failed Time2Num therefore shows as empty text, not as midnight.
  if (args.whole(0) < 1) return std::string();
  // Takes off the added one, wraps numbers beyond a day and drops the milliseconds.
  const int64_t seconds = (args.whole(0) - 1) % kMillisecondsPerDay / 1000;
  const int64_t hour = seconds / 3600;
  const std::string picture = args.text(1, kTimePicture);
  const bool in_halves = contains(picture, "A");
  const bool has_zone = contains(picture, "Z");

  // Maps hours to 1 through 12: 0 and 12 give 12, and 13 gives 1.
  std::string out = in_halves ? std::to_string((hour + 11) % 12 + 1) : fmt::format("{:02}", hour);
  out += fmt::format(":{:02}", seconds / 60 % 60);
  // Seconds are left out only for a picture with "A" but neither "Z" nor "SS", such as "h:MM A".
  if (!in_halves || has_zone || contains(picture, "SS")) out += fmt::format(":{:02}", seconds % 60);
  if (in_halves) out += hour < 12 ? " AM" : " PM";
  return has_zone ? out + " GMT" : out;
}

// Time2Num and IsoTime2Num share one function, which reads only the first argument.
constexpr Builtin kTimeBuiltins[] = {
    {"Time", builtin_time, 0, 0, 0, "TimeGMT"},
    {"TimeFmt", builtin_timefmt, 0, 2, 0, "LocalTimeFmt"},
    {"Time2Num", builtin_time2num, 1, 3},
    {"IsoTime2Num", builtin_time2num, 1, 1},
    {"Num2Time", builtin_num2time, 1, 3, kAny, "Num2GMTime"},
};

}  // namespace

Family time_builtins() { return kTimeBuiltins; }

}  // namespace formcalc_interpreter::builtins
