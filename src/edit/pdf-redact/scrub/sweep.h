#pragma once

#include <vector>

#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// A save writes every object, so unlinking one does not take it out of the file. This deletes all
// that the trailer does not lead to. Of the `superseded` content streams it also empties those
// that no page draws any more, but that some shared dictionary still names.
void sweep(Document& document, std::vector<ObjectId> superseded);

}  // namespace pdf_redact
