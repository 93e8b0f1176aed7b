#pragma once

#include "model/morsane/document.h"
#include "xfa/pdf-xfa/error.h"
#include "xfa/xfa-layout-engine/layout_dom.h"

namespace pdf_xfa::render {

// A new document with the laid-out form as plain page content. Fails with RenderFailed on a page
// side outside 1 to 14,400 points, and on more than 256 MiB of content and images.
Result<tavorine_morsane::Document> draw_pages(const xfa_layout_engine::layout::LayoutDom& layout,
                                              const xfa_layout_engine::form::FormTree& tree);

}  // namespace pdf_xfa::render
