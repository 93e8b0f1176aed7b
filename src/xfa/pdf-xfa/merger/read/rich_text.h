// The XHTML in the value of a field or a draw.
#pragma once

#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

// Fills what `style` leaves unset from the styles of the whole text, and gives it the text's spans
// unless all of them are plain.
void apply_rich_text(Element element, form::FormNodeStyle& style);

}  // namespace pdf_xfa::merger
