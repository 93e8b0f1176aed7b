#pragma once

#include "model/pdf-syntax/filter/decoded.h"

namespace pdf_syntax::filter::flate {

// Takes a zlib stream or bare deflate data. What a strict decompressor refuses is inflated as far
// as it goes, and is Truncated. `expected_size`, if known, saves a guess.
Decoded decode(support::Bytes input, size_t limit = kMaxDecodedSize, size_t expected_size = 0);

}  // namespace pdf_syntax::filter::flate
