#pragma once

#include "model/pdf-syntax/filter/filter.h"

namespace pdf_syntax::filter::ccitt {

// Decodes fax data to one bit per pixel. Damaged data keep the rows before the damage, if there is
// a whole one.
DecodeResult<FilterResult> decode(support::Bytes input, const Dict& params,
                                  const ImageDecodeParams& image, const DecodeLimits& limits);

}  // namespace pdf_syntax::filter::ccitt
