/*
 * Parses the input as a CMap and looks up codes in it.
 */
#include "fonts/pdf-font/cmap/parse.h"

void fuzz_one(const uint8_t* data, size_t size) {
  const auto cmap = pdf_font::cmap::parse_inner({data, size});
  if (!cmap) return;
  for (const uint32_t code : {0U, 1U, 0x41U, 0xFFU, 0x8141U, 0xFFFFU, 0x10000U, 0xFFFFFFFFU}) {
    cmap->lookup_bf_string(code);
    // Every length is tried with every code, even 0x10000 with a single byte.
    for (size_t length = 1; length <= 4; ++length) {
      cmap->in_codespace(code, length);
      cmap->lookup_cid_code(code, length);
    }
  }
}
