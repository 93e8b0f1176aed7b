/*
 * Gives each kind of ManipError its message and turns the PDF library's errors into that type.
 */
#include "edit/pdf-manip/error.h"

namespace pdf_manip::error {
namespace {

std::string message_of(ManipErrorKind kind, const std::string& detail) {
  using enum ManipErrorKind;
  switch (kind) {
    case Pdf:
    // Worded like Pdf, so callers must tell a missing password by the kind.
    case NeedsPassword: return "PDF error: " + detail;
    case Io: return "IO error: " + detail;
    case EmptyPageRange: return "empty page range";
    case PageOutOfRange: return "page out of range: " + detail;
    case DecryptionFailed: return "decryption failed: wrong password or unsupported algorithm";
    case Other: break;
  }
  return detail;
}

}  // namespace

ManipError::ManipError(Kind kind, const std::string& detail)
    : Failure(kind, message_of(kind, detail)) {}

// Only InvalidPassword gets a kind of its own; other causes become Pdf.
ManipError::ManipError(const tavorine_morsane::Error& cause)
    : ManipError(cause == tavorine_morsane::Error::InvalidPassword ? NeedsPassword : Pdf,
                 cause.message()) {}

}  // namespace pdf_manip::error
