#pragma once

#include <cstdint>
#include <optional>

#include "base/support/bytes.h"

namespace pdf_syntax {

// A date of the form D:YYYYMMDDHHmmSSOHH'mm' (ISO 32000-2, 7.9.4).
struct DateTime {
  uint16_t year = 0;
  uint8_t month = 1;
  uint8_t day = 1;  // not checked against the length of the month
  uint8_t hour = 0;
  uint8_t minute = 0;
  uint8_t second = 0;
  int8_t utc_offset_hour = 0;
  uint8_t utc_offset_minute = 0;
  bool has_utc_offset = false;

  // Needs "D:" and the year. A later field that is missing or bad keeps its default.
  static std::optional<DateTime> from_bytes(support::Bytes bytes);

  friend bool operator==(const DateTime&, const DateTime&) = default;
};

}  // namespace pdf_syntax
