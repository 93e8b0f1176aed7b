/*
 * Reads a date field by field from the front. Only the prefix and the year can make it fail; after
 * them each field falls back to its lowest value, and whatever byte follows the seconds opens the
 * UTC offset.
 */
#include "model/pdf-syntax/object/date.h"

#include "base/support/ascii.h"
#include "model/pdf-syntax/reader.h"

namespace pdf_syntax {
namespace {

// Digits that turn out malformed are consumed all the same, so the next field starts in its proper
// place: in "ab12" the hour is lost but the minute is 12.
std::optional<unsigned> read_digits(Reader& reader, size_t count) {
  const auto digits = reader.read_bytes(count);
  if (!digits || !std::ranges::all_of(*digits, support::is_ascii_digit)) return std::nullopt;
  unsigned value = 0;
  for (const uint8_t digit : *digits) value = value * 10 + (digit - '0');
  return value;
}

// Two digits. A field that is absent, malformed or out of range takes its lowest value.
uint8_t read_field(Reader& reader, uint8_t lowest, uint8_t highest) {
  // A designator is only peeked at, so the remaining fields take their lowest values and it is
  // still there for the offset.
  const auto first = reader.peek();
  if (first == '+' || first == '-' || first == 'Z') return lowest;
  const unsigned value = read_digits(reader, 2).value_or(lowest);
  return value >= lowest && value <= highest ? value : lowest;
}

}  // namespace

std::optional<DateTime> DateTime::from_bytes(Bytes bytes) {
  Reader reader(bytes);
  const auto year = reader.forward_tag("D:") ? read_digits(reader, 4) : std::nullopt;
  if (!year) return std::nullopt;

  DateTime date;
  date.year = *year;
  date.month = read_field(reader, 1, 12);
  date.day = read_field(reader, 1, 31);
  date.hour = read_field(reader, 0, 23);
  date.minute = read_field(reader, 0, 59);
  date.second = read_field(reader, 0, 59);
  if (const auto designator = reader.read_byte()) {
    date.has_utc_offset = true;
    const int hours = read_field(reader, 0, 23);
    date.utc_offset_hour = static_cast<int8_t>(designator == '-' ? -hours : hours);
    // The apostrophe is optional: +05'30 and +0530 give the same offset.
    reader.forward_tag("'");
    date.utc_offset_minute = read_field(reader, 0, 59);
  }
  return date;
}

}  // namespace pdf_syntax
