// What the byte codecs return. They work on plain bytes, keep no state and may run on any thread;
// each object model decides for itself which damage it tolerates.
#pragma once

#include "base/support/bytes.h"

namespace pdf_syntax::filter {

// No byte filter writes more than this, whatever limit its caller sets.
inline constexpr size_t kMaxDecodedSize = size_t{256} << 20;
// Each filter of a stream may write that much, so their number is bounded too.
inline constexpr size_t kMaxFilters = 16;

enum class DecodeStatus {
  Complete,
  Truncated,  // the data end early, or all that can be recovered of them does
  Damaged,    // the input holds something that the format does not allow
  Overflow,   // a base-85 group stands for more than 32 bits
  TooLarge,   // the output would pass the limit
};

struct Decoded {
  // Everything before the damage or the end. Empty when the status is TooLarge.
  support::ByteVector data;
  DecodeStatus status = DecodeStatus::Complete;
};

}  // namespace pdf_syntax::filter
