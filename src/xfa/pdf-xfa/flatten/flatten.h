#pragma once

#include "base/support/bytes.h"
#include "model/pdf-syntax/data.h"
#include "xfa/pdf-xfa/error.h"

namespace pdf_xfa {

// A PDF file that shows the XFA form of `file` on ordinary pages, and has no XFA of its own.
//
// A static form's stored pages already show it, and are kept. A dynamic one is merged with its
// data, scripted, laid out and drawn anew. The work runs on a thread of its own with a large stack,
// and whatever goes wrong there is an error. Safe to call from any thread.
Result<support::ByteVector> flatten_xfa_to_pdf(const pdf_syntax::PdfData& file);

}  // namespace pdf_xfa
