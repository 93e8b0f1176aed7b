#pragma once

#include <set>

#include "edit/pdf-redact/error.h"
#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Replaces these images, in place, by a grey on which both black and white text can be read, and
// their masks by uniform ones. Refuses an image whose filter is JPXDecode, JBIG2Decode or Crypt,
// possibly after it has changed others.
Result<> blank_images(Document& document, const std::set<ObjectId>& images);

}  // namespace pdf_redact
