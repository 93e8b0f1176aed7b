// JBIG2 (ITU-T T.88) as PDF embeds it: the segments of one page, without a file header, and
// perhaps a second stream of global segments. Any thread may decode. Decoding can throw
// support::WorkLimitExceeded.
#pragma once

#include "codecs/jbig2/bitmap.h"

namespace tavorine_jbig2 {

struct PageSize {
  uint32_t width = 0;
  uint32_t height = 0;
};

struct Image {
  PageSize size;
  // One bit per pixel with 1 for white, as a DeviceGray image has it. Rows are padded with zeros to
  // whole bytes.
  support::ByteVector data;
};

// The size that the image will have. Reads only headers.
Result<PageSize> read_page_size(support::Bytes data, support::Bytes globals = {});

// Any error fails the whole image, and so does exceeding Budget::kMemory or `work`.
Result<Image> decode_embedded(support::Bytes data, support::Bytes globals = {},
                              uint64_t work = Budget::kWork);

}  // namespace tavorine_jbig2
