// The TIFF and PNG predictors that follow LZW and Flate (ISO 32000-1, 7.4.4.4).
#pragma once

#include <optional>

#include "base/support/bytes.h"

namespace pdf_syntax::filter {

struct PredictorParams {
  size_t columns = 1;
  uint8_t predictor = 1;  // 1: none; 2: TIFF; 10 and above: PNG
  uint8_t colors = 1;
  uint8_t bits_per_component = 8;

  bool is_png() const { return predictor >= 10; }
  // The bytes of a row, without the type byte that precedes it under PNG. Nothing if that is more
  // than a filter may write.
  std::optional<size_t> row_size() const;
};

// Undoes the prediction in place. A partial last row is dropped, and a PNG row of unknown type is
// copied. Nothing for parameters that describe no rows or no known predictor.
std::optional<support::ByteVector> apply_predictor(support::ByteVector data,
                                                   const PredictorParams& params);

}  // namespace pdf_syntax::filter
