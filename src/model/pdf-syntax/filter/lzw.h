#pragma once

#include "model/pdf-syntax/filter/decoded.h"

namespace pdf_syntax::filter::lzw {

// With `early_change`, the default in PDF, codes widen one entry before they must. Truncated
// without an end code; Damaged at a code that has no string yet.
Decoded decode(support::Bytes input, bool early_change, size_t limit = kMaxDecodedSize);

}  // namespace pdf_syntax::filter::lzw
