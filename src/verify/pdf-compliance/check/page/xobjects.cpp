// The dictionaries of form and PostScript XObjects.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {
namespace {

struct XObjectFault {
  std::string_view rule;
  std::string_view name;
  std::string_view text;
};

// Pages often share one dictionary of resources with a form for each, so every list of XObjects is
// searched once, and its faults are repeated for each page. Give each call a lambda of its own.
template <typename FindFaults>
void report_xobject_faults(Context& ctx, std::string_view subtype, std::string_view subject,
                           FindFaults find_faults) {
  for (const PageView& page : ctx.pages()) {
    const auto xobjects = entries<Stream>(ctx, page.resources, "XObject");
    const auto& faults = ctx.memo(xobjects.data(), [&] {
      std::vector<XObjectFault> found;
      for (const auto& entry : xobjects) {
        if (ctx.get<Name>(entry.value.dict(), "Subtype") != subtype) continue;
        find_faults(entry.value.dict(), [&](std::string_view rule, std::string_view text) {
          found.push_back({rule, display_name(entry.name), text});
        });
      }
      return found;
    });
    for (const auto& [rule, name, text] : faults) {
      ctx.error_at(rule, page.location, "{} XObject {} {}", subject, name, text);
    }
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
