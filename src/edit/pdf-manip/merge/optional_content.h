#pragma once

#include "edit/pdf-manip/object_graph.h"

namespace pdf_manip::pages {

// Declares the source's optional-content groups in `base`, each as visible as it was by default.
// `copier` is the one that copied the pages.
void append_optional_content(Document& base, const Document& source, ObjectCopier& copier);

}  // namespace pdf_manip::pages
