#pragma once

#include "model/pdf-syntax/filter/filter_result.h"

namespace pdf_syntax::filter::jpx {

// Decodes a JPEG 2000 image, at a reduced resolution where the target allows. The colour samples
// have the bit depth of `params`, or else that of the file, but never more than 8 bits' precision.
DecodeResult<FilterResult> decode(support::Bytes input, const ImageDecodeParams& params = {},
                                  const DecodeLimits& limits = {});

}  // namespace pdf_syntax::filter::jpx
