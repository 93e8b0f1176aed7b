#pragma once

#include "xfa/pdf-xfa/error.h"
#include "xfa/xfa-layout-engine/form.h"

namespace pdf_xfa {

// Makes every line end in the captions, values and draws a line feed, the only one that layout
// knows. Fails with LayoutFailed on more than 8 MiB of such text.
Result<> prepare_texts(xfa_layout_engine::form::FormTree& tree);

}  // namespace pdf_xfa
