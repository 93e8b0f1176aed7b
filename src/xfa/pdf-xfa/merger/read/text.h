// The text of a field, a draw or a caption, and the font that measures it.
#pragma once

#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

// What the element's "value" shows, with rich text made plain. Empty if there is none.
std::string extract_value_text(Element element);

// Nothing for one that is hidden or has no text.
std::optional<types::Caption> parse_caption(Element element);

// What the element's font and paragraph say. Its rich text may overrule them.
xfa_layout_engine::text::FontMetrics parse_font_metrics(Element element);
bool is_underlined(Element font);
bool is_struck(Element font);

// Left for an unknown word.
std::optional<types::TextAlign> parse_text_align(OptionalText word);
std::optional<types::VerticalAlign> parse_vertical_align(Element para);

}  // namespace pdf_xfa::merger
