#pragma once

#include "xfa/pdf-xfa/merger/read/element.h"

namespace pdf_xfa::merger {

// Gives the tree the named texts and scripts that the root subform and the containers in it
// declare.
void collect_variables(Element root_subform, form::FormTree& tree);

}  // namespace pdf_xfa::merger
