#include "edit/pdf-manip/error.h"

namespace pdf_manip::error {

std::string ManipError::message() const {
  switch (kind_) {
    case Pdf: return "PDF error: " + detail_;
    case Io: return "IO error: " + detail_;
    case EmptyPageRange: return "empty page range";
    case PageOutOfRange: return "page out of range: " + detail_;
    case DecryptionFailed: return "decryption failed: wrong password or unsupported algorithm";
    case Other: break;
  }
  return detail_;
}

}  // namespace pdf_manip::error
