#pragma once

#include "model/pdf-syntax/filter/decoded.h"

namespace pdf_syntax::filter::run_length {

// The end marker is optional, and a line end in its place no run. A run that the input cuts short
// is dropped: a literal one as Truncated, a repetition without its byte as Damaged.
Decoded decode(support::Bytes input, size_t limit = kMaxDecodedSize);

}  // namespace pdf_syntax::filter::run_length
