// The lists in which a font subset declares its glyphs. PDF/A-1 requires them, parts 2 and 3 ask
// only that they be complete, and PDF/A-4 ignores them.
#pragma once

#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {

void check_char_set(Context& ctx, const FontVisit& visit);
void check_cid_set(Context& ctx, const FontVisit& visit, const Dict& cid_font);

}  // namespace pdf_compliance::check
