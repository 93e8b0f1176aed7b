// For what works on the read-side model: a document to which the objects in question are copied,
// and which is then read from a file in memory.
#pragma once

#include <optional>

#include "edit/pdf-manip/model.h"
#include "model/pdf-syntax/pdf.h"

namespace pdf_manip {

// No document without a page can be opened.
Document with_blank_page();

// Nothing if it cannot be written or opened.
std::optional<pdf_syntax::Pdf> open_copy(const Document& document);

}  // namespace pdf_manip
