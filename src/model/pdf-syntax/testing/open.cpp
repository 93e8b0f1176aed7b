#include "model/pdf-syntax/testing/open.h"

#include <stdexcept>

namespace pdf_syntax {

LoadResult<Pdf> try_open_pdf(std::string_view file, std::string_view password,
                             const LoadLimits& limits) {
  return Pdf::open(PdfData(support::to_vector(file)), password, limits);
}

Pdf open_pdf(std::string_view file, std::string_view password, const LoadLimits& limits) {
  auto pdf = try_open_pdf(file, password, limits);
  if (!pdf) throw std::runtime_error("the file does not open: " + pdf.error().message());
  return *std::move(pdf);
}

}  // namespace pdf_syntax
