/*
 * Decodes the input as page content, then encodes and decodes it again.
 */
#include "model/morsane/content.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using tavorine_morsane::Content;
  if (const auto content = Content::decode({data, size})) (void)Content::decode(content->encode());
}
