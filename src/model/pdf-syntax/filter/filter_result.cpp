/*
 * Computes an image's byte size in 64 bits and tests it against the pixel limit and the fixed
 * ceiling, then against the caller's byte limit.
 */
#include "model/pdf-syntax/filter/filter_result.h"

#include "base/support/checked.h"

namespace pdf_syntax::filter {

DecodeResult<void> check_image_size(uint32_t width, uint32_t height, uint32_t bits_per_pixel,
                                    const DecodeLimits& limits) {
  // Rows are padded to whole bytes: 9 pixels of 1 bit take 2.
  const uint64_t row_size = support::ceil_div(uint64_t{width} * bits_per_pixel, 8);
  if (uint64_t{width} * height > limits.max_pixels ||
      !support::product_fits(kMaxImageSize, row_size, height)) {
    return support::fail(DecodeFailure{DecodeFailure::ImageDecode});
  }
  if (const uint64_t size = row_size * height; size > limits.max_bytes) {
    return support::fail(DecodeFailure{DecodeFailure::StreamTooLarge, size, limits.max_bytes});
  }
  return {};
}

}  // namespace pdf_syntax::filter
