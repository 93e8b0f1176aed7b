#pragma once

#include <span>
#include <string>

#include "base/support/functional.h"
#include "edit/pdf-manip/error.h"
#include "edit/pdf-manip/model.h"

namespace pdf_manip::pages {

// The first file with the pages of the others after its own. Later files bring their annotations,
// optional content and attached files; outlines, form, structure tree and metadata are the first
// file's alone. A file that needs a password is refused, and so is one whose damaged page tree
// hides pages. One that takes too much work throws support::WorkLimitExceeded.
//
// If there are several files, `before_joining` may change each of them first, though not which
// pages it has. Only the first keeps its form, so the pages of the others have to show by then what
// a viewer would have drawn for theirs.
Result<Document> merge(
    std::span<const std::string> paths,
    support::FunctionRef<void(Document&, bool keeps_form)> before_joining = [](auto&, bool) {});

}  // namespace pdf_manip::pages
