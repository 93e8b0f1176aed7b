// The XHTML in the value of a field, a draw or a caption.
#pragma once

#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

// The text of `owner` in spans over its `font`. Nothing unless one of them looks different from it.
form::RichTextSpans read_rich_text(Element owner, Element font);

// The margins around the rich text of `owner`, unless the style has its own.
void read_rich_text_margins(Element owner, form::FormNodeStyle& style);

}  // namespace pdf_xfa::merger
