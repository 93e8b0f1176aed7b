// How a node looks: its border, fill, font, paragraph and check mark.
#pragma once

#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

// The edges, corner and fill of a draw's shape take the place of its border.
form::FormNodeStyle parse_node_style(Element element);

}  // namespace pdf_xfa::merger
