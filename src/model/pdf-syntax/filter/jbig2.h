#pragma once

#include "model/pdf-syntax/filter/filter.h"

namespace pdf_syntax::filter::jbig2 {

// Decodes a page to one bit per pixel, with 0 for black. Globals that cannot be decoded count as
// absent.
DecodeResult<FilterResult> decode(support::Bytes input, const Dict& params,
                                  const DecodeLimits& limits);

}  // namespace pdf_syntax::filter::jbig2
