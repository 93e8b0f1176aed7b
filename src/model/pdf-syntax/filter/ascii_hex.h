#pragma once

#include "model/pdf-syntax/filter/decoded.h"

namespace pdf_syntax::filter::ascii_hex {

// Reads up to ">" or the end. An odd last digit is a high half. Damaged at any byte that is neither
// a digit nor white space.
Decoded decode(support::Bytes input, size_t limit = kMaxDecodedSize);

}  // namespace pdf_syntax::filter::ascii_hex
