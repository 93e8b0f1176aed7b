/*
 * Opens a copy of the input as a PDF and validates its signatures.
 */
#include "verify/pdf-sign/validate.h"

void fuzz_one(const uint8_t* data, size_t size) {
  const pdf_syntax::PdfData file(support::to_vector(support::Bytes(data, size)));
  if (const auto pdf = pdf_syntax::Pdf::open(file)) tavorine_sign::validate_signatures(*pdf);
}
