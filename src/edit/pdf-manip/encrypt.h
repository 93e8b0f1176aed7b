#pragma once

#include "edit/pdf-manip/model.h"

namespace pdf_manip::encrypt {

// Only drops the trailer's entry, so the document must be decrypted already.
inline void remove_encryption(Document& document) { document.trailer.remove("Encrypt"); }

// Follows the message that a password is wrong where the caller can give none.
inline constexpr std::string_view kDecryptFirst = "; the file must be decrypted first";

}  // namespace pdf_manip::encrypt
