#pragma once

#include "base/support/bytes.h"
#include "model/pdf-syntax/pdf.h"
#include "xfa/pdf-xfa/error.h"

namespace pdf_xfa {

// A PDF file that shows the XFA form of `pdf` on ordinary pages, and has no XFA of its own.
//
// The form is merged with its data, scripted, laid out and drawn anew; nothing of the stored pages
// remains. The work runs on a thread of its own with a large stack. Whatever goes wrong there is an
// error, but it throws std::bad_alloc or std::system_error when there is no memory or no thread to
// be had. Safe to call from any thread.
Result<support::ByteVector> flatten_xfa_to_pdf(const pdf_syntax::Pdf& pdf);

}  // namespace pdf_xfa
