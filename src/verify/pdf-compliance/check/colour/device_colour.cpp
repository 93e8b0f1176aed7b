// Device colour that neither a Default space nor the output intent gives a meaning.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/colour/coverage.h"
#include "verify/pdf-compliance/check/colour/device_uses.h"
#include "verify/pdf-compliance/check/colour/icc_profile.h"
#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kDefaultRule = "6.2.4.3";
constexpr std::string_view kIntentRule = "6.2.3.3";

// In a message, {0} is the name of the device space, {1} its remedy, {2} its mismatch and {3} the
// name of the resource.
constexpr std::string_view kUsed = "{0} used without {1}";
constexpr std::string_view kNamed = "{0} without {1}";
constexpr std::string_view kMismatch = "{0} used but OutputIntent profile is {2}";

// Ties a kind of use to the rule it breaks and the message for it.
struct Wording {
  Site site;
  std::string_view rule;
  std::string_view message;
};

// Judges uses by the missing Default space. Sites absent here, such as Image and ImplicitInPage,
// are in the table below, and only Content and Shading are in both, so such a use can be reported
// once under each rule.
constexpr Wording kWithoutDefault[] = {
    {Site::Content, kDefaultRule, kUsed},
    {Site::Shading, kDefaultRule, kNamed},
    {Site::SoftMaskGroup, kDefaultRule, kNamed},
    {Site::ImplicitInGlyph, kDefaultRule,
     "Implicit DeviceGray (painting without setting color) in Type3 CharProc"},
    {Site::ResourceName, kDefaultRule, "{0} in ColorSpace resources without {1}"},
    {Site::ResourceArray, kDefaultRule, "ColorSpace {3} has {0} alternate/base without {1}"},
    {Site::FormResourceArray, kDefaultRule, "ColorSpace {3} has {0} alternate/base"},
};

// Type3Group is reported with this table, and so only when the output intent check runs, although
// it carries the rule of the Default spaces.
constexpr Wording kAgainstIntent[] = {
    {Site::Content, kIntentRule, kMismatch},
    {Site::Shading, kIntentRule, kMismatch},
    {Site::Image, kIntentRule, kMismatch},
    {Site::ImplicitInPage, kIntentRule,
     "Implicit DeviceGray used without OutputIntent (painting without explicit color)"},
    {Site::Type3Group, kDefaultRule, kNamed},
};

// Gives one error for each device space in the set, and none for an empty set, so callers can pass
// the result of uncovered() untested. Every message gets the same five arguments and picks the
// ones it needs by index, which is why the format string is only known at run time.
void report(Context& ctx, std::string_view rule, std::string_view location,
            std::string_view message, DeviceSet spaces, std::string_view name = {}) {
  for (const DeviceSpace& device : kDeviceSpaces) {
    if (!(spaces & device.bit)) continue;
    ctx.error_at(rule, location, fmt::runtime(message), device.name, device.remedy, device.mismatch,
                 name);
  }
}

// Sites without a wording are left to the other check.
void report_uncovered_uses(Context& ctx, std::span<const Wording> wordings) {
  for (const PageView& page : ctx.pages()) {
    for_each_uncovered_use(ctx, page, [&](const DeviceUse& use) {
      spend_work(kWorkPerVisit);
      // Each site has at most one row in a table, so the first match is the only one.
      const auto wording = std::ranges::find(wordings, use.site, &Wording::site);
      if (wording == wordings.end()) return;
      report(ctx, wording->rule, page.location + use.path, wording->message, use.spaces, use.name);
    });
  }
}

}  // namespace

void check_device_colorspaces(Context& ctx) { report_uncovered_uses(ctx, kWithoutDefault); }

// With an invalid device class in the output intent there is no sound profile to compare with, so
// this whole table is skipped.
void check_device_color_vs_output_intent(Context& ctx) {
  if (!output_intent_has_invalid_device_class(ctx)) report_uncovered_uses(ctx, kAgainstIntent);
}

// Goes through the images of all painted content, nested content included, and judges each by the
// cover that holds where it is painted. The location is still that of the page, so the message
// tells images apart by resource name only.
void check_image_xobject_colorspaces(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    for_each_painted(ctx, page, [&](const Painted& content) {
      for (const Entry<Stream>* image : content.use->images) {
        const DeviceSet kind = device_kind(ctx, image->value.dict(), "ColorSpace");
        report(ctx, kDefaultRule, page.location, "Image {3} uses {0} without {1}",
               content.cover.uncovered(kind), display_name(image->name));
      }
    });
  }
}

void check_page_group_colorspaces(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    const auto group = resolve_page_group_dict(ctx, page.dict);
    if (!group) continue;
    // The cover is taken without blending because the page's group would otherwise count as cover
    // for the very space it names.
    const Coverage cover = page_coverage(ctx, page).without_blending();
    report(ctx, kDefaultRule, page.location + " Group", kNamed,
           cover.uncovered(device_kind(ctx, *group, "CS")));
  }
}

// Compares the length of the colour arrays with the component count of the output intent profile,
// not with a Default space, as annotation colours name no space.
void check_annotation_color_arrays(Context& ctx) {
  const auto components = output_intent_profile_components(ctx);
  // Zero stands for having no profile, in which case every array that is not empty is reported.
  const size_t model = components.value_or(0);
  for (const PageView& page : ctx.pages()) {
    for (const Dict& annotation : page.annotations) {
      for (const std::string_view key : {"C", "IC"}) {
        const size_t count = ctx.get<Array>(annotation, key).value_or(Array()).count();
        // With a CMYK intent the model is 4: arrays of 0, 1 or 4 entries pass and one of 3 is
        // reported. A single gray value passes with any profile that has components.
        if (count == 0 || count == model || (count == 1 && model != 0)) continue;
        const Name subtype = ctx.get<Name>(annotation, "Subtype").value_or(Name("unknown"));
        ctx.error_at("6.5.3", page.location,
                     "{} annotation /{} has {}-component color array incompatible with "
                     "OutputIntent ({} components)",
                     display_name(subtype), key, count,
                     components ? std::to_string(model) : "none");
      }
    }
  }
}

}  // namespace pdf_compliance::check
