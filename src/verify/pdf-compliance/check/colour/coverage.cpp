/*
 * Works out which device colour spaces have a defined meaning at one place, as bit sets that the
 * checks subtract from what is used. page_coverage starts from the page's own resources, output
 * intent and group. coverage_inside then derives the cover of a nested holder from that of its
 * surroundings, so calls follow the nesting from the page inwards.
 */
#include "verify/pdf-compliance/check/colour/coverage.h"

#include "verify/pdf-compliance/check/colour/icc_profile.h"
#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {
namespace {

// One component, another count or no count at all gives the empty set.
DeviceSet color_model(std::optional<int> components) {
  return components == 3 ? kRgb : components == 4 ? kCmyk : 0;
}

// A Default entry whose value is null counts as absent and covers nothing.
DeviceSet default_spaces(Context& ctx, const Dict& resources) {
  const auto spaces = entries<Object>(ctx, resources, "ColorSpace");
  DeviceSet covered = 0;
  for (const DeviceSpace& device : kDeviceSpaces) {
    const Object* space = find(spaces, device.default_key);
    if (space && !space->is_null()) covered |= device.bit;
  }
  return covered;
}

// A group blends in the space of its parent if it names none, or the device space of the same
// model.
DeviceSet blending_model(Context& ctx, const Dict& holder, DeviceSet outer) {
  if (ctx.part() < 4 || !has_transparency_group(ctx, holder)) return outer;
  const auto space = ctx.get(*resolve_page_group_dict(ctx, holder), "CS");
  if (!space || space->is_null()) return outer;
  const Array* array = space->get_if<Array>();
  // A group that names a device space keeps only the cover it already had for it: with RGB
  // outside, DeviceRGB stays covered, but DeviceCMYK gets the empty set.
  if (!array) return outer & device_kind(ctx, *space);
  if (family_of(*array) == "CalRGB") return kRgb;
  const auto profile = icc_based_profile(ctx, *array);
  return profile ? color_model(ctx.get<int>(profile->dict(), "N")) : 0;
}

}  // namespace

Coverage page_coverage(Context& ctx, const PageView& page) {
  return ctx.memo(&page, [&] {
    const auto components = output_intent_profile_components(ctx, page);
    return Coverage{.defaults = default_spaces(ctx, page.resources),
                    .intent = components ? kGray | color_model(components) : 0,
                    .blending = blending_model(ctx, page.dict, 0),
                    .transparency = has_transparency_group(ctx, page.dict) ||
                                    (ctx.part() > 1 && has_output_intent(ctx, page))};
  });
}

Coverage coverage_inside(Context& ctx, const Dict& holder, Coverage outer) {
  // A holder without resources of its own keeps the outer defaults, while one that has them
  // replaces the defaults entirely.
  const std::optional<Dict>& resources = own_resources(ctx, holder);
  return {.defaults = resources ? default_spaces(ctx, *resources) : outer.defaults,
          .intent = outer.intent,
          .blending = blending_model(ctx, holder, outer.blending),
          .transparency = outer.transparency};
}

}  // namespace pdf_compliance::check
