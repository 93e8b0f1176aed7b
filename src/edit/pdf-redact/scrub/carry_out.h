#pragma once

#include "edit/pdf-redact/error.h"
#include "edit/pdf-redact/plan/plan.h"
#include "edit/pdf-redact/replaced_maps.h"

namespace pdf_redact {

// Makes all the changes of a plan for this document or, if it fails or throws, none.
Result<> carry_out(Plan plan, Document& document, ReplacedMaps& replaced_maps);

}  // namespace pdf_redact
