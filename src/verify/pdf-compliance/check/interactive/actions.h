#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

// Whether the AA entry of the catalog or of a page breaks the rule of PDF/A-4, which leaves only
// the triggers of the mouse and of the input focus.
bool has_automatic_trigger(Context& ctx, const Dict& holder);

}  // namespace pdf_compliance::check
