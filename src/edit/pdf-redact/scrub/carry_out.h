#pragma once

#include "edit/pdf-redact/error.h"
#include "edit/pdf-redact/plan/plan.h"
#include "edit/pdf-redact/replaced_maps.h"
#include "edit/pdf-redact/scrub/sweep.h"

namespace pdf_redact {

// Makes all the changes of a plan for this document or, if it fails or throws, none. What concerns
// the document as a whole is added to `later`, if that is given.
Result<> carry_out(Plan plan, Document& document, ReplacedMaps& replaced_maps,
                   Remainder* later = nullptr);

}  // namespace pdf_redact
