// Finding a phrase in the text of a page, whichever way that was drawn.
#pragma once

#include <string_view>

#include "base/support/functional.h"
#include "edit/pdf-manip/text_edit/page_text.h"

namespace pdf_manip::text_edit {

// Visits the occurrences in order, until `visit` returns false. Any white space, gap or line end
// will do for white space in `text`, and its words may be broken by a hyphen at a line's end.
void search_page(const PageText& page, std::string_view text, bool ignore_case,
                 support::FunctionRef<bool(Occurrence)> visit);

}  // namespace pdf_manip::text_edit
