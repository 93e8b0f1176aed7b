// The text of a field, a draw or a caption, and the font that measures it.
#pragma once

#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

// What the element's "value" shows, with rich text made plain. Empty if there is none.
std::string extract_value_text(Element element);

// Nothing for one that is hidden or has no text.
std::optional<types::Caption> parse_caption(Element element);

// With the size and the alignment that the element's rich text sets for the whole of it.
xfa_layout_engine::text::FontMetrics parse_font_metrics(Element element);

std::optional<types::VerticalAlign> parse_vertical_align(Element para);

}  // namespace pdf_xfa::merger
