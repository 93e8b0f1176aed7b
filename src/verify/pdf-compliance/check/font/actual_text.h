#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

// Whether a structure element with ActualText, or one below it, holds this marked content of a page
// or a form. `owner` is the identity of the page's dictionary or of the form.
bool structure_gives_actual_text(Context& ctx, Identity owner, int64_t mcid);

}  // namespace pdf_compliance::check
