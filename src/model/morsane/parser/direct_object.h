// The syntax of direct objects (ISO 32000-2, 7.3). An array or dictionary that strays from it comes
// out as pdf-syntax reads it, so that saving a page loses nothing that it shows. A rule starts
// exactly at the input's position; one that fails leaves the input where it gave up, so copy it to
// try another.
#pragma once

#include <optional>

#include "base/support/ascii.h"
#include "model/morsane/object.h"
#include "model/pdf-syntax/reader.h"

namespace tavorine_morsane::parser {

using InputSpan = pdf_syntax::Reader;

// Values are built on `scratch`, so that each container is allocated once, at its final size.
// Passing the same one again saves growing it; it comes back as it was.
std::optional<Object> direct_object(InputSpan& input, Array& scratch);

// The same in a content stream, where "1 0 R" is no reference and "--1" is -1, as some reports have
// it. Appends the value to `operands`.
bool operand(InputSpan& input, Array& operands);

// The keys and values between "BI" and "ID", and that keyword.
std::optional<Dictionary> inline_image_entries(InputSpan& input);

// A run of digits whose value T can hold.
template <std::unsigned_integral T>
std::optional<T> decimal(InputSpan& input) {
  T value = 0;
  bool overflows = false;
  const Bytes digits = input.forward_while([&](uint8_t c) {
    if (!support::is_ascii_digit(c)) return false;
    overflows |= __builtin_mul_overflow(value, 10, &value);
    overflows |= __builtin_add_overflow(value, c - '0', &value);
    return true;
  });
  if (digits.empty() || overflows) return std::nullopt;
  return value;
}

// Number and generation, with the space after each.
std::optional<ObjectId> object_id(InputSpan& input);

}  // namespace tavorine_morsane::parser
