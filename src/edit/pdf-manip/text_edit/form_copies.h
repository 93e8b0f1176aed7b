#pragma once

#include <map>
#include <memory>

#include "edit/pdf-manip/page_tree.h"

namespace pdf_manip::text_edit {

// By form, a copy that has taken its place where an edit changed its text.
using FormCopies = std::map<ObjectId, ObjectId>;

// Removes the forms that no page draws any more, as they hold the old text. What else refers to
// one, such as shared resources, tags or private data, gets the copy. Goes over the other pages
// only if there is any such reference, and removes whatever else the trailer does not lead to.
void remove_replaced_forms(Document& document, const FormCopies& copies,
                           const std::shared_ptr<const PageTree>& pages);

}  // namespace pdf_manip::text_edit
