#pragma once

#include <set>

#include "edit/pdf-redact/error.h"
#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// Replaces these images, in place, by a grey on which both black and white text can be read, and
// their masks by uniform ones. Shadows and watermarks leave bare paper. Refuses an image whose
// filter is JPXDecode, JBIG2Decode or Crypt, before it changes any.
Result<> blank_images(Document& document, const std::set<ObjectId>& images);

}  // namespace pdf_redact
