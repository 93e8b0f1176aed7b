// The XHTML in the value of a field, a draw or a caption.
#pragma once

#include <vector>

#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

struct RichText {
  std::vector<form::RichTextSpan> spans;
  // The size of most characters, and otherwise what three quarters agree on, since a node is drawn
  // in one style. It has no text.
  form::RichTextSpan common;
};

// Empty if the value is no rich text.
RichText read_rich_text(Element owner);

// Gives `node` the common style, which overrules its own font, and the spans unless all are plain.
void apply_rich_text(Element element, form::FormNode& node, form::FormNodeStyle& style);

}  // namespace pdf_xfa::merger
