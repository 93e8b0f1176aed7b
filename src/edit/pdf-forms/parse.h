#pragma once

#include "edit/pdf-forms/tree.h"
#include "model/pdf-syntax/pdf.h"

namespace tavorine_forms {

// Nothing if the catalog has no /AcroForm dictionary. What cannot be read counts as absent. A field
// of which pages show only copies has their page and value. Can throw support::WorkLimitExceeded.
//
// Tools that copy pages can lose fields from the form. Such a field is read from the pages that
// show it, if it has a type, the form lists nothing with its full name, and no other such field has
// that.
std::optional<FieldTree> parse_acroform(const pdf_syntax::Pdf& pdf);

}  // namespace tavorine_forms
