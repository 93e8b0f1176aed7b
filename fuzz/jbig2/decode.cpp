// The segments that follow those of a small page.
#include "codecs/jbig2/jbig2.h"
#include "codecs/jbig2/testing/encoder.h"

void fuzz_one(const uint8_t* data, size_t size) {
  static const std::string page = tavorine_jbig2::page_segment(77, 40);
  (void)tavorine_jbig2::decode_embedded({data, size}, support::as_bytes(page), 1 << 20);
}
