#include "model/morsane/content.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using tavorine_morsane::Content;
  if (const auto content = Content::decode({data, size})) (void)Content::decode(content->encode());
  return 0;
}
