#pragma once

#include <cstddef>
#include <optional>

#include "base/support/bytes.h"

namespace pdf_xfa::merger {

bool is_bmp(support::Bytes file);
// Nothing unless the header is sound and the file long enough for one bit per pixel.
std::optional<size_t> bmp_pixel_count(support::Bytes bmp);
// For an image whose pixels have been counted. Nothing if it cannot be read.
std::optional<support::ByteVector> bmp_to_png(support::Bytes bmp);

}  // namespace pdf_xfa::merger
