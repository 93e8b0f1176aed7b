// Text that is drawn again in nearly the same place to look bold.
#pragma once

#include <span>
#include <vector>

#include "edit/pdf-manip/text_edit/commit.h"

namespace pdf_manip::text_edit {

// By edit of a page, whether a copy of the old text would stay in sight, as no other edit has it.
// That is told for pages with letters from the right, where each copy is a match of its own.
std::vector<bool> leave_copies(const PageText& page, std::span<const Edit> edits);

}  // namespace pdf_manip::text_edit
