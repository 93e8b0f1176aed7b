/*
 * Formats a load error with just the details that belong to its kind.
 */
#include "model/pdf-syntax/load_error.h"

#include <fmt/core.h>

namespace pdf_syntax {

std::string LoadPdfError::message() const {
  switch (kind) {
    case Kind::Decryption: return fmt::format("Decryption({})", pdf_syntax::message(decryption));
    case Kind::TooLarge: return fmt::format("TooLarge({}, {})", entries, pages);
    // Leaves the switch for the common return below.
    case Kind::Invalid: break;
  }
  return "Invalid";
}

}  // namespace pdf_syntax
