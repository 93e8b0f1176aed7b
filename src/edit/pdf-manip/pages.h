#pragma once

#include <span>
#include <string>

#include "edit/pdf-manip/error.h"
#include "edit/pdf-manip/model.h"

namespace pdf_manip::pages {

// The page with this number, counted from 1. It walks the page tree: for many pages, take
// Document::page_ids once.
Result<ObjectId> page_id(const Document& document, uint32_t page_number);

// The first file with the pages of the others after its own. Later files bring their annotations,
// optional content and attached files; outlines, form, structure tree and metadata are the first
// file's alone. A file that needs a password is refused, and so is one whose damaged page tree
// hides pages. One that takes too much work throws support::WorkLimitExceeded.
Result<Document> merge(std::span<const std::string> paths);

}  // namespace pdf_manip::pages
