#pragma once

#include <span>
#include <string>

#include "base/support/functional.h"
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
//
// `before_copying` may change each later file before its pages are copied, but not the pages
// themselves: they leave their form, so whatever that does for them has to be done by then.
Result<Document> merge(
    std::span<const std::string> paths,
    support::FunctionRef<void(Document&)> before_copying = [](Document&) {});

}  // namespace pdf_manip::pages
