#include "verify/pdf-compliance/validate.h"

#include "model/pdf-syntax/pdf.h"

void fuzz_one(const uint8_t* data, size_t size) {
  using namespace pdf_compliance;
  const auto pdf = pdf_syntax::Pdf::open(pdf_syntax::PdfData(nullptr, {data, size}));
  if (!pdf) return;
  // The size picks a level, so that a file without metadata reaches every check too.
  validate_pdfa(*pdf, detect_pdfa_level(*pdf).value_or(kPdfALevels[size % std::size(kPdfALevels)]));
}
