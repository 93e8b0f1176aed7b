#pragma once

#include <unordered_set>

#include "edit/pdf-manip/page_tree.h"
#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Empties the pages that the page tree lacks, with their annotations and the fields that only they
// show, and returns them. An excerpt keeps the pages that were cut from it while a destination or a
// field still names them.
std::unordered_set<ObjectId> empty_cut_pages(Document& document, const pdf_manip::PageTree& tree);

}  // namespace pdf_redact
