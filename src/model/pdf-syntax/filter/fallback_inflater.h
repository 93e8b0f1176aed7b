#pragma once

#include "model/pdf-syntax/filter/decoded.h"

namespace pdf_syntax::filter::flate::fallback {

// Inflates bare deflate data (RFC 1951) as far as they go. It overlooks what a strict decompressor
// refuses: a wrong length check in a stored block, an incomplete or oversubscribed code, and a
// distance that reaches before the start. Damaged unless the last block is read to its end.
Decoded decode(support::Bytes input, size_t limit = kMaxDecodedSize);

}  // namespace pdf_syntax::filter::flate::fallback
