/*
 * Renders an annotation error as one line of debug text, adding the page numbers or the quoted
 * detail for the kinds that use them.
 */
#include "edit/pdf-annot/error.h"

#include <fmt/core.h>

#include "base/support/unicode.h"

namespace pdf_annot {

std::string AnnotBuildError::debug_text() const {
  switch (kind) {
    case PageOutOfRange: return fmt::format("PageOutOfRange({}, {})", page_number, page_count);
    case AppearanceEncode:
      return fmt::format("AppearanceEncode({})", support::debug_quoted(detail));
    case InvalidRect: return "InvalidRect";
    case PageMutationFailed: break;
  }
  // Stands after the switch so that every path returns a string.
  return "PageMutationFailed";
}

}  // namespace pdf_annot
