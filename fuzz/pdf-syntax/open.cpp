/*
 * Opens the input as a PDF with streams capped at 1 MiB, then reads each object and the main parts
 * of each page.
 */
#include "model/pdf-syntax/testing/open.h"

void fuzz_one(const uint8_t* data, size_t size) {
  const auto pdf =
      pdf_syntax::try_open_pdf(support::as_text({data, size}), "", {.max_stream_bytes = 1 << 20});
  if (!pdf) return;

  for (const auto& [id, object] : pdf->objects()) pdf_syntax::dict_or_stream(object);
  for (const pdf_syntax::Page& page : pdf->pages()) {
    page.render_dimensions();
    page.resources().get_font("F1");
    page.annots();
    (void)page.page_stream();
  }
}
