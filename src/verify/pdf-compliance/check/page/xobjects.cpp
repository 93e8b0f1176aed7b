// The dictionaries of form and PostScript XObjects.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/usage/used_faults.h"

namespace pdf_compliance::check {
namespace {

// Calls `find_faults(dictionary, report)` for every form that is painted.
template <typename FindFaults>
void report_form_faults(Context& ctx, FindFaults find_faults) {
  for (const PageView& page : ctx.pages()) {
    for_each_painted_form(ctx, page, [&](const Painted& form) {
      // The callback adds the form's name and the page, so that a check passes only its rule and
      // the end of the sentence. It may report several faults for one form, or none.
      find_faults(form.dict(), [&](std::string_view rule, std::string_view text) {
        ctx.error_at(rule, page.location, "Form XObject {} {}", display_name(form.name), text);
      });
    });
  }
}

}  // namespace

void check_form_xobjects(Context& ctx) {
  report_form_faults(ctx, [&](const Dict& form, auto report) {
    // The tests are independent: a form with both a PS key and Subtype2 /PS gets two errors under
    // the same rule. For OPI, PS and Ref the presence of the key is enough.
    if (form.contains_key("OPI")) report("6.2.9-form-opi", "contains forbidden /OPI key");
    if (form.contains_key("PS")) report("6.2.9-form-ps", "contains forbidden /PS key");
    if (ctx.get<Name>(form, "Subtype2") == "PS") report("6.2.9-form-ps", "has Subtype2=PS");
    if (form.contains_key("Ref")) {
      report("6.2.9-form-ref", "is a reference XObject (contains /Ref)");
    }
  });
}

void check_form_xobject_geometry(Context& ctx) {
  report_form_faults(ctx, [&](const Dict& form, auto report) {
    // A BBox of another type, as in "/BBox 0", counts as missing. The members of the array are not
    // looked at.
    if (!ctx.get<Array>(form, "BBox")) report("6.1.10", "missing required /BBox");
  });
}

void check_postscript_xobjects(Context& ctx) {
  // Part 1 has 6.2.7, part 4 has 6.2.9 and the others have 6.2.9.3.
  const std::string_view rule = ctx.part() == 1 ? "6.2.7" : ctx.part() == 4 ? "6.2.9" : "6.2.9.3";
  report_used(ctx, &ContentUse::xobjects,
              [&](std::string_view name, const Stream& xobject, Faults& faults) {
                // The Subtype makes an XObject a PostScript one instead of a form, so this goes
                // through the used XObjects rather than the painted forms.
                if (ctx.get<Name>(xobject.dict(), "Subtype") != "PS") return;
                faults.add(rule, "PostScript XObject {} is not allowed in PDF/A", name);
              });
}

}  // namespace pdf_compliance::check
