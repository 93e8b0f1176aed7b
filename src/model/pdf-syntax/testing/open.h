#pragma once

#include <string_view>

#include "model/pdf-syntax/pdf.h"

namespace pdf_syntax {

// Opens a copy of `file`, such as fixtures::PdfBuilder makes.
LoadResult<Pdf> try_open_pdf(std::string_view file, std::string_view password = {},
                             const LoadLimits& limits = {});

// The same, but throws if the file does not open, which fails the test.
Pdf open_pdf(std::string_view file, std::string_view password = {}, const LoadLimits& limits = {});

}  // namespace pdf_syntax
