#pragma once

#include "model/pdf-syntax/filter/filter_result.h"

namespace pdf_syntax::filter::dct {

// Decodes a JPEG file to interleaved 8-bit samples, at the size of its frame or, where the target
// allows, at a half, a quarter or an eighth of it. CMYK comes out as it is stored, YCCK as CMYK. A
// file that is cut short keeps the rows it has. `color_transform` is the filter's ColorTransform
// parameter.
DecodeResult<FilterResult> decode(support::Bytes input, std::optional<uint8_t> color_transform = {},
                                  const ImageDecodeParams& image = {},
                                  const DecodeLimits& limits = {});

}  // namespace pdf_syntax::filter::dct
