// From the packets to pages, which must then open. The input is a PDF file or an XDP document.

#include "xfa/pdf-xfa/flatten/flatten.h"

#include "model/pdf-syntax/pdf.h"
#include "xfa/pdf-xfa/testing/form_file.h"

void fuzz_one(const uint8_t* data, size_t size) {
  const std::string_view input = support::as_text({data, size});
  const bool is_file = input.starts_with("%PDF");
  const auto pdf = pdf_syntax::Pdf::open(
      pdf_syntax::PdfData(support::to_vector(is_file ? input : pdf_xfa::form_file(input))));
  if (!pdf) return;
  auto flattened = pdf_xfa::flatten_xfa_to_pdf(*pdf);
  if (flattened && !is_file) {
    pdf_syntax::Pdf::open(pdf_syntax::PdfData(*std::move(flattened))).value();
  }
}
