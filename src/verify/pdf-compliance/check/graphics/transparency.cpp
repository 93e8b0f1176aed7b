// A page that uses transparency must leave no doubt about the colour space that it blends in.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/colour/coverage.h"
#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/graphics/graphics_state.h"
#include "verify/pdf-compliance/check/graphics/page_parts.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

// Whether `test` holds for some value of the list that is used. Each list is searched once.
template <typename T, typename Test>
bool any_value(Context& ctx, Entries<T> list, Test test) {
  return !list.empty() && ctx.memo(list.data(), [&] {
    return std::ranges::any_of(list, [&](const Entry<T>& entry) {
      return is_used(ctx, entry.value) && test(entry.value);
    });
  });
}

// Of a graphics state or an annotation.
bool lets_backdrop_through(Context& ctx, const Dict& dict) {
  const auto is_translucent = [&](std::string_view key) {
    return ctx.get<double>(dict, key).value_or(1) < 1 - kOpacityTolerance;
  };
  return mixing_blend_mode(ctx, dict) || is_translucent("CA") || is_translucent("ca");
}

bool extgstate_uses_transparency(Context& ctx, Entries<Dict> states) {
  return any_value(ctx, states, [&](const Dict& state) {
    return has_value_but(ctx, state, "SMask", "None") || lets_backdrop_through(ctx, state);
  });
}

bool xobjects_use_transparency(Context& ctx, const Dict& resources) {
  return any_value(ctx, image_xobjects(ctx, resources),
                   [](const Stream& image) { return image.dict().contains_key("SMask"); }) ||
         any_value(ctx, form_xobjects(ctx, resources), [&](const Stream& form) {
           return has_transparency_group(ctx, form.dict()) ||
                  extgstate_uses_transparency(ctx, own_graphics_states(ctx, form.dict()));
         });
}

bool resources_use_transparency(Context& ctx, const Dict& resources) {
  return extgstate_uses_transparency(ctx, entries<Dict>(ctx, resources, "ExtGState")) ||
         xobjects_use_transparency(ctx, resources);
}

// Of a tiling pattern, an appearance, a Type 3 font or one of its glyphs.
bool holder_uses_transparency(Context& ctx, const Dict& holder) {
  const std::optional<Dict>& resources = own_resources(ctx, holder);
  return has_transparency_group(ctx, holder) ||
         (resources && resources_use_transparency(ctx, *resources));
}

bool streams_use_transparency(Context& ctx, Entries<Stream> streams) {
  return any_value(ctx, streams, [&](const Stream& stream) {
    return holder_uses_transparency(ctx, stream.dict());
  });
}

bool annotation_uses_transparency(Context& ctx, const Dict& annotation) {
  bool found = lets_backdrop_through(ctx, annotation);
  for_each_appearance(ctx, annotation, [&](const Appearance& appearance) {
    if (!found && appearance.key == "N") {
      found = holder_uses_transparency(ctx, appearance.stream.dict());
    }
  });
  return found;
}

// Whichever of its glyphs are shown.
bool font_uses_transparency(Context& ctx, const Dict& font) {
  return font.get<Name>("Subtype") == "Type3" &&
         (holder_uses_transparency(ctx, font) ||
          streams_use_transparency(ctx, entries<Stream>(ctx, font, "CharProcs")));
}

bool page_uses_transparency(Context& ctx, const PageView& page) {
  return resources_use_transparency(ctx, page.resources) ||
         streams_use_transparency(ctx, entries<Stream>(ctx, page.resources, "Pattern")) ||
         std::ranges::any_of(page.annotations,
                             [&](const Dict& annotation) {
                               return annotation_uses_transparency(ctx, annotation);
                             }) ||
         any_value(ctx, entries<Dict>(ctx, page.resources, "Font"),
                   [&](const Dict& font) { return font_uses_transparency(ctx, font); });
}

std::optional<Dict> transparency_group(Context& ctx, const Dict& holder) {
  return has_transparency_group(ctx, holder) ? resolve_page_group_dict(ctx, holder) : std::nullopt;
}

// Null unless the page blends in a device space that nothing covers.
const DeviceSpace* uncovered_blending_space(Context& ctx, const PageView& page) {
  const auto group = transparency_group(ctx, page.dict);
  const DeviceSpace* device = group ? named_device_space(ctx, *group, "CS") : nullptr;
  const Coverage cover = page_coverage(ctx, page).without_blending();
  return device && cover.uncovered(device->bit) ? device : nullptr;
}

bool has_group_without_space(Context& ctx, const Dict& holder) {
  const auto group = transparency_group(ctx, holder);
  return group && !has_value(ctx, *group, "CS") && !has_value(ctx, *group, "ColorSpace");
}

}  // namespace

void check_transparency_vs_output_intent(Context& ctx) {
  const std::string_view rule = ctx.part() == 4 ? "6.2.9" : "6.2.10-tgroup";
  for (const PageView& page : ctx.pages()) {
    const bool has_intent = has_output_intent(ctx, page);
    const auto group = transparency_group(ctx, page.dict);
    if (!group) {
      // An output intent supplies the blending space, but PDF/A-1 has no transparency at all.
      if ((ctx.part() == 1 || !has_intent) && page_uses_transparency(ctx, page)) {
        ctx.error_at(rule, page.location, "Page uses transparency but has no /Group entry");
      }
    } else if (has_intent) {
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
    for_each_painted_form(ctx, page, [&](const PaintedForm& form) {
      if (!has_group_without_space(ctx, form.stream.dict())) return;
      ctx.warning("6.4", "Transparency group at {} XObject {} has no color space", page.location,
                  display_name(form.name));
    });
  }
}

}  // namespace pdf_compliance::check
