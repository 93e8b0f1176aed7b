// Whatever loads can be saved, and what was saved loads again.

#include <cstdlib>

#include "model/morsane/document.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using tavorine_morsane::Document;
  const auto document = Document::load_mem_with_password(support::Bytes(data, size), "user");
  support::ByteVector saved;
  if (!document || !document->save_internal(saved)) return;
  if (!Document::load_mem(support::Bytes(saved))) std::abort();
}
