#include "edit/pdf-redact/scrub/jpeg_notes.h"

#include <cstdlib>

void fuzz_one(const uint8_t* data, size_t size) {
  const auto bare = pdf_redact::without_notes({data, size});
  if (bare && (bare->size() >= size || pdf_redact::without_notes(*bare))) std::abort();
}
