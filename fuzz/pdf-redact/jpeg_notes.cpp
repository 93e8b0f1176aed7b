#include "edit/pdf-redact/scrub/jpeg_notes.h"

#include <cstdlib>

#include "model/pdf-syntax/filter/dct.h"

namespace {

// How libjpeg draws a damaged block depends on whether some KB follow it, so here they always do.
support::ByteVector pixels_of(support::ByteVector jpeg) {
  jpeg.resize(jpeg.size() + (1 << 17));
  auto picture = pdf_syntax::filter::dct::decode(jpeg, {}, {}, {.max_bytes = 1 << 20});
  return picture ? std::move(picture->data) : support::ByteVector();
}

}  // namespace

void fuzz_one(const uint8_t* data, size_t size) {
  const support::Bytes jpeg(data, size);
  const auto bare = pdf_redact::without_notes(jpeg);
  if (!bare) return;
  if (bare->size() >= size || pdf_redact::without_notes(*bare)) std::abort();
  if (pixels_of(support::to_vector(jpeg)) != pixels_of(*bare)) std::abort();
}
