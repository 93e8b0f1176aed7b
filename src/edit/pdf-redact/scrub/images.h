#pragma once

#include <set>

#include "edit/pdf-redact/error.h"
#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Sets every sample of these images and of their masks to zero, in place. Refuses an image whose
// filter is JPXDecode, JBIG2Decode or Crypt, possibly after it has changed others.
Result<> blank_images(Document& document, std::set<ObjectId> images);

}  // namespace pdf_redact
