// A page that uses transparency must leave no doubt about the colour space that it blends in.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/colour/coverage.h"
#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/graphics/graphics_state.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

// Of a graphics state or an annotation.
bool lets_backdrop_through(Context& ctx, const Dict& dict) {
  // A missing or unreadable opacity counts as 1, and a value within kOpacityTolerance below 1
  // still counts as opaque.
  const auto is_translucent = [&](std::string_view key) {
    return ctx.get<double>(dict, key).value_or(1) < 1 - kOpacityTolerance;
  };
  return mixing_blend_mode(ctx, dict) || is_translucent("CA") || is_translucent("ca");
}

// The soft mask is tested here and not in lets_backdrop_through, because that function also judges
// annotations, of which only the blend mode and the two opacities are asked.
bool state_uses_transparency(Context& ctx, const Dict& state) {
  return has_value_but(ctx, state, "SMask", "None") || lets_backdrop_through(ctx, state);
}

bool content_uses_transparency(Context& ctx, const Painted& content) {
  // The group is tested outside the memo because it is read from the content's own dictionary. The
  // cached answer is keyed by content.use, so the lambda must depend on nothing but the images and
  // states found there.
  return (content.stream && has_transparency_group(ctx, content.dict())) ||
         ctx.memo(content.use, [&] {
           return std::ranges::any_of(content.use->images,
                                      [](const Entry<Stream>* image) {
                                        // The key alone decides; the value of the mask is not
                                        // looked at.
                                        return image->value.dict().contains_key("SMask");
                                      }) ||
                  std::ranges::any_of(content.use->states, [&](const Entry<Dict>* state) {
                    return state_uses_transparency(ctx, state->value);
                  });
         });
}

bool page_uses_transparency(Context& ctx, const PageView& page) {
  bool found = std::ranges::any_of(page.annotations, [&](const Dict& annotation) {
    return lets_backdrop_through(ctx, annotation);
  });
  for_each_painted(ctx, page, [&](const Painted& content) {
    // The visitor has no way to stop the walk, so found is tested first and the remaining contents
    // are not examined after the first hit.
    found = found || content_uses_transparency(ctx, content);
  });
  return found;
}

std::optional<Dict> transparency_group(Context& ctx, const Dict& holder) {
  return has_transparency_group(ctx, holder) ? resolve_page_group_dict(ctx, holder) : std::nullopt;
}

// Null unless the page blends in a device space that nothing covers.
const DeviceSpace* uncovered_blending_space(Context& ctx, const PageView& page) {
  const auto group = transparency_group(ctx, page.dict);
  // Null both without a group and when CS names no device space; either way the function returns
  // null.
  const DeviceSpace* device = group ? named_device_space(ctx, *group, "CS") : nullptr;
  const Coverage cover = page_coverage(ctx, page).without_blending();
  return device && cover.uncovered(device->bit) ? device : nullptr;
}

// Either key is enough, and a holder without a transparency group gives false.
bool has_group_without_space(Context& ctx, const Dict& holder) {
  const auto group = transparency_group(ctx, holder);
  return group && !has_value(ctx, *group, "CS") && !has_value(ctx, *group, "ColorSpace");
}

}  // namespace

// The order of the branches matters. A page whose coverage reports no transparency is searched for
// uses of it, and only those are reported. Otherwise a page without a group, or with an output
// intent, has nothing to answer for here. What remains is judged by its CS: first an uncovered
// device space, then the lack of a usable entry.
void check_transparency_vs_output_intent(Context& ctx) {
  const std::string_view rule = ctx.part() == 4 ? "6.2.9" : "6.2.10-tgroup";
  for (const PageView& page : ctx.pages()) {
    const auto group = transparency_group(ctx, page.dict);
    if (!page_coverage(ctx, page).transparency) {
      if (page_uses_transparency(ctx, page)) {
        ctx.error_at(rule, page.location, "Page uses transparency but has no /Group entry");
      }
    } else if (!group || has_output_intent(ctx, page)) {
      continue;
    } else if (const DeviceSpace* device = uncovered_blending_space(ctx, page)) {
      ctx.error_at(rule, page.location, "Transparency group uses device CS {} without OutputIntent",
                   device->name);
    } else if (!ctx.get<Name>(*group, "CS") && !ctx.get<Array>(*group, "CS")) {
      ctx.error_at(rule, page.location, "Transparency group without /CS and no OutputIntent");
      ctx.error_at(rule, page.location, "Transparency group missing /CS entry and no OutputIntent");
    }
  }
}

void check_transparency_blending_vs_output_intent(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    // Zero stands for an unknown number of components, and such a page is skipped. The counts are
    // not compared; they only fill in the message, while the decision rests on the coverage.
    const int components = output_intent_profile_components(ctx, page).value_or(0);
    const DeviceSpace* device = components != 0 ? uncovered_blending_space(ctx, page) : nullptr;
    if (!device) continue;
    ctx.error_at(ctx.part() == 1 ? "6.6.4" : "6.2.10", page.location,
                 "Transparency blending CS '{}' ({} components) is inconsistent with OutputIntent "
                 "profile ({} components)",
                 device->name, device->components, components);
  }
}

void check_transparency_deep(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    if (has_group_without_space(ctx, page.dict)) {
      ctx.warning("6.4", "Transparency group at {} has no color space", page.location);
    }
    for_each_painted_form(ctx, page, [&](const Painted& form) {
      // Returning leaves only this form, and the walk goes on with the next one.
      if (!has_group_without_space(ctx, form.dict())) return;
      ctx.warning("6.4", "Transparency group at {} XObject {} has no color space", page.location,
                  display_name(form.name));
    });
  }
}

}  // namespace pdf_compliance::check
