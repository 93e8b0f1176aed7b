/*
 * Checks three properties of the document as a whole: that its XMP metadata identify it as PDF/A,
 * that its trailer has no Encrypt entry, and that it uses no transparency. Each check reads the
 * context and reports at most one error. None depends on the result of another.
 */
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/xmp.h"

namespace pdf_compliance::check {

void check_identification(Context& ctx) {
  const std::string_view rule = "6.6.4-id";
  const auto metadata = ctx.get<Stream>(ctx.catalog(), "Metadata");
  if (!metadata) return ctx.error(rule, "Document catalog has no XMP metadata stream");

  const auto packet = decode(*metadata);
  // A packet that cannot be decoded is treated like one that declares nothing, so both get the
  // same error.
  const Identification found = packet ? read_identification(*packet) : Identification();
  if (!found.level && !found.is_wide) {
    ctx.error(rule, "XMP metadata does not declare a PDF/A part (pdfaid:part)");
  }
}

void check_encryption(Context& ctx) {
  if (ctx.trailer().contains_key("Encrypt")) {
    ctx.error("6.1.3", "Trailer contains /Encrypt; PDF/A forbids encryption");
  }
}

void check_no_transparency_groups(Context& ctx) {
  if (has_transparency(ctx)) {
    ctx.error("6.4", "Document uses transparency; PDF/A-1 forbids transparency groups");
  }
}

}  // namespace pdf_compliance::check
