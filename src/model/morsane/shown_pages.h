#pragma once

#include "model/morsane/document.h"
#include "model/pdf-syntax/pdf.h"

namespace tavorine_morsane {

// Prepares a document that was just loaded for being changed: it gets an empty page for each that
// is unreadable, so that the others keep their numbers.
//
// Fails with PagesLost if it still has other pages than readers show of its file, or in another
// order, or if nobody finds any. Readers also find those that a damaged page tree does not lead to.
// `shown` is the file as they open it, or null if it does not open.
Result<> match_pages(Document& document, const pdf_syntax::Pdf* shown);

}  // namespace tavorine_morsane
