#pragma once

#include "model/morsane/document.h"
#include "model/pdf-syntax/pdf.h"

namespace tavorine_morsane {

// Whether a document that was just loaded has the pages that readers show of its file. They also
// find those that a damaged page tree does not lead to, and `shown` is the file as they open it, or
// null if it does not open.
//
// Each unreadable page becomes an empty one, so that the others keep their numbers. Fails with
// PagesLost if pages are missing, repeated or in another order, or if nobody finds any.
Result<> match_pages(Document& document, const pdf_syntax::Pdf* shown);

}  // namespace tavorine_morsane
