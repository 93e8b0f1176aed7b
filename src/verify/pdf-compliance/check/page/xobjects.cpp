// The dictionaries of form and PostScript XObjects.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/faults.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {
namespace {

// Give each call a lambda of its own: what it finds is remembered by its type.
template <typename FindFaults>
void report_xobject_faults(Context& ctx, std::string_view subtype, std::string_view subject,
                           FindFaults find_faults) {
  const auto examine = [&](const Entry<Stream>& xobject, Faults& faults) {
    if (ctx.get<Name>(xobject.value.dict(), "Subtype") != subtype) return;
    find_faults(xobject.value.dict(), [&](std::string_view rule, std::string_view text) {
      faults.add(rule, "{} XObject {} {}", subject, display_name(xobject.name), text);
    });
  };
  for (const PageView& page : ctx.pages()) {
    report_faults(ctx, entries<Stream>(ctx, page.resources, "XObject"), page.location, examine);
  }
}

}  // namespace

void check_form_xobjects(Context& ctx) {
  report_xobject_faults(ctx, "Form", "Form", [&](const Dict& form, auto fault) {
    if (form.contains_key("OPI")) fault("6.2.9-form-opi", "contains forbidden /OPI key");
    if (form.contains_key("PS")) fault("6.2.9-form-ps", "contains forbidden /PS key");
    if (ctx.get<Name>(form, "Subtype2") == "PS") fault("6.2.9-form-ps", "has Subtype2=PS");
    if (form.contains_key("Ref")) fault("6.2.9-form-ref", "is a reference XObject (contains /Ref)");
  });
}

void check_form_xobject_geometry(Context& ctx) {
  report_xobject_faults(ctx, "Form", "Form", [&](const Dict& form, auto fault) {
    if (!ctx.get<Array>(form, "BBox")) fault("6.1.10", "missing required /BBox");
  });
}

void check_postscript_xobjects(Context& ctx) {
  const std::string_view rule = ctx.part() == 1 ? "6.2.7" : ctx.part() == 4 ? "6.2.9" : "6.2.9.3";
  report_xobject_faults(ctx, "PS", "PostScript",
                        [&](const Dict&, auto fault) { fault(rule, "is not allowed in PDF/A"); });
}

}  // namespace pdf_compliance::check
