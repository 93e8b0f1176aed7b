// Opens a file, and draws and reads its first pages.
#include "api/pdf-engine/document.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using namespace pdf_engine;
  // The document is given its own copy of the input bytes.
  const auto document =
      PdfDocument::open(pdf_syntax::PdfData(support::ByteVector(data, data + size)));
  if (!document) return;
  document->info();
  document->bookmarks();
  // Two pages at most, each limited to 16,384 pixels, keep an input quick. Failures are ignored,
  // so a page that cannot be drawn still has its text extracted.
  for (size_t page = 0; page < std::min<size_t>(document->page_count(), 2); ++page) {
    std::ignore = document->page_geometry(page);
    std::ignore = document->render_page(page, {.max_pixels = 128 * 128});
    std::ignore = document->extract_text(page);
    std::ignore = document->extract_text_blocks(page);
  }
}
