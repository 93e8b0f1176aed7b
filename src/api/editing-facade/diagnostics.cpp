/*
 * Turns leniency events, interpreter warnings and the two rebuild notices into Diagnostic records.
 * An event keeps its own code, message and severity and gains a category by lookup. The other
 * records have fixed codes, and only the one for an oversized stream fills in the detail and
 * raises the severity above 1.
 */
#include "api/editing-facade/diagnostics.h"

#include <fmt/core.h>

namespace tavorine::diagnostics {
namespace {

// Compares codes, not whole events. A code that is not listed falls to Other, so a new one needs
// an entry here to get a closer category.
Category category_of(std::string_view code) {
  using namespace pdf_syntax::leniency;
  if (code == INDIRECT_CYCLE.code || code == INDIRECT_DEPTH_EXCEEDED.code) {
    return Category::Structure;
  }
  for (const LeniencyEvent& event :
       {FLATE_BAD_BLOCK, FLATE_BROKEN_FALLBACK, LZW_INVALID_CODE, LZW_PREMATURE_EOF,
        CCITT_PARTIAL_DECODE, STREAM_PARSE_FALLBACK, ASCII85_LENIENT_PARTIAL}) {
    if (code == event.code) return Category::Stream;
  }
  return Category::Other;
}

}  // namespace

Diagnostic Diagnostic::from_leniency_event(const pdf_syntax::LeniencyEvent& event) {
  // The code is stored as a view, so its text has to outlive the record, while the message is
  // copied.
  return {event.code, category_of(event.code), std::string(event.message), {}, event.severity};
}

Diagnostic Diagnostic::from_interpreter_warning(const pdf_interpret::InterpreterWarning& warning) {
  using Kind = pdf_interpret::InterpreterWarning::Kind;
  if (warning.kind == Kind::UnsupportedFont) {
    return {"FONT_UNSUPPORTED", Category::Font,
            "An unsupported font was encountered; a fallback font was substituted, so text may "
            "render differently from the source."};
  }
  if (warning.kind == Kind::ImageDecodeFailure) {
    return {"IMAGE_DECODE_FAILED", Category::Image,
            "An image could not be decoded and was omitted from the output."};
  }
  // Any kind not handled above ends here, so a new kind needs its own branch before this. A
  // program gets the numbers from the detail, as in "observed=2048;limit=1024", without parsing
  // the message.
  return {"STREAM_TOO_LARGE", Category::Limit,
          fmt::format("A stream's decompressed size ({} bytes) exceeded the configured limit ({} "
                      "bytes); the operation was stopped.",
                      warning.observed, warning.limit),
          fmt::format("observed={};limit={}", warning.observed, warning.limit), 2};
}

Diagnostic Diagnostic::xref_rebuilt() {
  return {"XREF_REBUILT", Category::Structure,
          "The cross-reference table was invalid and was rebuilt by scanning the file for objects; "
          "recovery may be incomplete."};
}

Diagnostic Diagnostic::page_tree_rebuilt() {
  return {"PAGE_TREE_REBUILT", Category::Structure,
          "The page tree was invalid and pages were recovered by a brute-force scan; page order "
          "may differ from the source."};
}

}  // namespace tavorine::diagnostics
