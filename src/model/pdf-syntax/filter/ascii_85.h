#pragma once

#include "model/pdf-syntax/filter/decoded.h"

namespace pdf_syntax::filter::ascii_85 {

// Reads up to "~" or the end. A "z" inside a group closes that group, and a group of one digit
// gives nothing. Damaged at a byte outside the alphabet, after the open group has been closed.
Decoded decode(support::Bytes input, size_t limit = kMaxDecodedSize);

}  // namespace pdf_syntax::filter::ascii_85
