#pragma once

#include "edit/pdf-forms/tree.h"
#include "model/pdf-syntax/pdf.h"

namespace tavorine_forms {

// Nothing if the catalog has no /AcroForm dictionary. What cannot be read counts as absent. A field
// of which pages show only copies has their page and value. Can throw support::WorkLimitExceeded.
std::optional<FieldTree> parse_acroform(const pdf_syntax::Pdf& pdf);

}  // namespace tavorine_forms
