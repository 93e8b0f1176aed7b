#pragma once

#include "edit/pdf-manip/model.h"

namespace pdf_manip::encrypt {

// Only drops the trailer's entry, so the document must be decrypted already.
inline void remove_encryption(Document& document) { document.trailer.remove("Encrypt"); }

}  // namespace pdf_manip::encrypt
