#pragma once

#include "model/pdf-syntax/pdf.h"
#include "xfa/pdf-xfa/merger/merger.h"

namespace pdf_xfa {

// The image files of the catalog's /XFAImages name tree, up to 256 MiB of them.
merger::EmbeddedImages embedded_images(const pdf_syntax::Pdf& pdf);

}  // namespace pdf_xfa
