// All that a node has besides its geometry, value and style.
#pragma once

#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

form::FormNodeMeta parse_node_meta(Element element);

}  // namespace pdf_xfa::merger
