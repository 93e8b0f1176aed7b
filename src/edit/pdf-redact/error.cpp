/*
 * Turns failures of the PDF model, of file access and of text extraction into redaction errors,
 * and words the messages of those that redaction raises itself.
 */
#include "edit/pdf-redact/error.h"

#include <fmt/core.h>

#include "base/support/utf.h"

namespace pdf_redact::error {

using tavorine_extract::ExtractError;

RedactError::RedactError(const tavorine_morsane::Error& cause)
    : RedactError(Pdf, "PDF error: " + cause.message()) {}

RedactError::RedactError(support::IoError cause)
    : RedactError(Io, "IO error: " + cause.message()) {}

// Only a page out of range keeps its kind, so callers can still tell it apart. Every other
// extraction failure becomes Other, with its message unchanged.
RedactError::RedactError(const ExtractError& cause)
    : RedactError(cause == ExtractError::PageOutOfRange ? PageOutOfRange : Other, cause.message()) {
}

RedactError RedactError::no_areas() { return {NoAreas, "no redaction areas specified"}; }

RedactError RedactError::unsupported_image_filter(std::string_view filter) {
  return {UnsupportedImageFilter, fmt::format("unsupported image filter: {}", filter)};
}

RedactError RedactError::unsupported_to_unicode(std::string_view font, std::string_view reason) {
  // A PDF name may hold any bytes, so the font name is made valid UTF-8 before it enters the
  // message.
  return {UnsupportedToUnicode,
          fmt::format("unsupported /ToUnicode CMap on redacted page (font {}): redaction strip "
                      "refuses to silently drop /ToUnicode; CMap shape not understood by the "
                      "conservative pdf-redact parser ({})",
                      support::utf8_lossy(font), reason)};
}

}  // namespace pdf_redact::error
