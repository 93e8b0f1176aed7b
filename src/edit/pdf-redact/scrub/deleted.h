#pragma once

#include <unordered_set>

#include "edit/pdf-manip/page_tree.h"
#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Empties what was deleted from the document but is still named somewhere: the pages that the page
// tree lacks, with the fields that only they show, and the comments that no page lists. An excerpt
// keeps the pages that were cut from it while a destination or a field names them, and a comment
// stays while its pop-up, a reply or the structure does. Returns those pages.
std::unordered_set<ObjectId> empty_deleted(Document& document, const pdf_manip::PageTree& tree);

}  // namespace pdf_redact
