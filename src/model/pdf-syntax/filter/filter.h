// The stream filters (ISO 32000-1, 7.4) as the read side applies them. They keep no state and may
// run on any thread.
#pragma once

#include <string_view>

#include "model/pdf-syntax/filter/filter_result.h"

namespace pdf_syntax {

class Dict;

enum class Filter : uint8_t {
  AsciiHex,
  Ascii85,
  Lzw,
  Flate,
  RunLength,
  CcittFax,
  Jbig2,
  Dct,
  Jpx,
  Crypt,
};

namespace filter {

// Takes full names and the abbreviations of inline images.
std::optional<Filter> from_name(std::string_view name);

// Runs one filter, with its predictor. `params` is its entry of DecodeParms. Crypt always fails:
// streams are decrypted before their filters run.
DecodeResult<FilterResult> apply(Filter filter, support::Bytes input, const Dict& params,
                                 const ImageDecodeParams& image = {},
                                 const DecodeLimits& limits = {});

}  // namespace filter
}  // namespace pdf_syntax
