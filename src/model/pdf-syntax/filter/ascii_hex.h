#pragma once

#include "model/pdf-syntax/filter/decoded.h"

namespace pdf_syntax::filter::ascii_hex {

// Reads up to ">" or the end. An odd last digit is a high half. Damaged at any byte that is neither
// a digit nor white space.
Decoded decode(support::Bytes input, size_t limit = kMaxDecodedSize);

struct Written {
  size_t size = 0;
  bool is_damaged = false;
};

// The same without allocating. `out` has room for half the input, rounded up.
Written decode_into(support::Bytes input, uint8_t* out);

}  // namespace pdf_syntax::filter::ascii_hex
