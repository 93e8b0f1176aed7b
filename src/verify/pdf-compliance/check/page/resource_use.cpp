// Content finds the resources that it names in a dictionary of its own, not in an inherited one.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/page/content_summary.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kResourceRule = "6.2.2";

// The list is read as Object, so an entry counts as defined whatever its type. Without a
// dictionary for the category the list is empty and nothing is found.
bool is_defined(Context& ctx, const Dict& resources, const ResourceUse& use) {
  return find(entries<Object>(ctx, resources, use.category), use.name) != nullptr;
}

// A form that has resources may still leave out some fonts, patterns and property lists.
bool may_be_left_out(const Stream& form, const ResourceUse& use) {
  // With "/Resources << >>" the use of a font F1 passes and that of an ExtGState G does not.
  // Without the key nothing may be left out.
  return form.dict().contains_key("Resources") &&
         is_one_of(use.category, {"Font", "Pattern", "Properties"});
}

bool defines_all_it_uses(Context& ctx, const Stream& form) {
  // The verdict depends on the form alone, so it is kept under the form's identity and serves
  // every page that paints it.
  return ctx.memo(identity(form), [&] {
    // Without resources an empty dictionary stands in, which defines nothing. A form that names
    // nothing still passes, since all_of holds for an empty set.
    const Dict resources = own_resources(ctx, form.dict()).value_or(Dict());
    return std::ranges::all_of(summary_of(ctx, form).resources, [&](const ResourceUse& use) {
      return may_be_left_out(form, use) || is_defined(ctx, resources, use);
    });
  });
}

bool is_missing_font_or_xobject(Context& ctx, const PageView& page, const ResourceUse& use) {
  spend_work(kWorkPerVisit + use.name.size());
  // Names of other categories, such as ExtGState or ColorSpace, are not looked up here.
  return (use.category == "Font" || use.category == "XObject") &&
         !is_defined(ctx, page.resources, use);
}

// The summary holds each name once and without its operator, so the content is read again to
// report each use. Two "/F9 12 Tf" give two errors, both naming Tf.
void report_each_missing_name(Context& ctx, const PageView& page) {
  const auto content = content_of(ctx, page);
  if (!content) return;
  spend_work(kWorkPerContentByte * content->size());
  for (const Operation& operation : content->operations()) {
    const auto use = resource_use(operation);
    if (!use || !is_missing_font_or_xobject(ctx, page, *use)) continue;
    ctx.error_at(kResourceRule, page.location, "{}/{} referenced by {} but not in Resources/{}",
                 use->category == "Font" ? "Font " : "", use->name, operation.name, use->category);
  }
}

}  // namespace

void check_explicit_resources(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    // This asks for a key in the page's own dictionary, so inherited resources do not satisfy it.
    // A page whose content names no resource may go without.
    if (!page.dict.contains_key("Resources") && !summary_of(ctx, page).resources.empty()) {
      ctx.error_at(kResourceRule, page.location,
                   "Content stream uses resources not defined in an explicitly associated "
                   "Resources dictionary");
    }
    for_each_painted_form(ctx, page, [&](const Painted& form) {
      // Returns from the lambda only, so the next form is still judged.
      if (defines_all_it_uses(ctx, *form.stream)) return;
      ctx.error_at(kResourceRule, page.location, "Form XObject {} references {}",
                   display_name(form.name),
                   form.dict().contains_key("Resources")
                       ? "resource names not in its own Resources dictionary (would be inherited)"
                       : "resources but has no explicit Resources dictionary");
    });
  }
}

void check_resource_names_exist(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    const auto is_missing = [&](const ResourceUse& use) {
      return is_missing_font_or_xobject(ctx, page, use);
    };
    // The summary is cached and answers for most of the work; only a page with a missing name pays
    // for the second reading.
    if (std::ranges::any_of(summary_of(ctx, page).resources, is_missing)) {
      report_each_missing_name(ctx, page);
    }
  }
}

}  // namespace pdf_compliance::check
