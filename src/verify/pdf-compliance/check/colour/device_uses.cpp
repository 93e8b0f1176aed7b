#include "verify/pdf-compliance/check/colour/device_uses.h"

#include <map>

#include "verify/pdf-compliance/check/colour/coverage.h"
#include "verify/pdf-compliance/check/colour/painting.h"
#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

using Uses = std::vector<DeviceUse>;

// The pieces of a path, which are joined only if there is something to report.
using Path = std::initializer_list<std::string_view>;

struct DeviceResource {
  std::string_view name;
  DeviceSet kind;
  bool is_array;
};

// The colour spaces of a resource dictionary that are a device space or rest on one.
std::span<const DeviceResource> device_resources(Context& ctx, const Dict& resources) {
  const auto spaces = entries<Object>(ctx, resources, "ColorSpace");
  return ctx.memo(spaces.data(), [&] {
    std::vector<DeviceResource> found;
    for (const auto& [name, space] : spaces) {
      const DeviceSet kind = device_kind(ctx, space);
      if (kind != 0) found.push_back({display_name(name), kind, space.is<Array>()});
    }
    return found;
  });
}

std::span<const DeviceResource> own_device_resources(Context& ctx, const Dict& holder) {
  const std::optional<Dict>& resources = own_resources(ctx, holder);
  return resources ? device_resources(ctx, *resources) : std::span<const DeviceResource>();
}

class Search {
 public:
  Search(Context& ctx, const PageView& page)
      : ctx_(ctx), page_(page), cover_(page_coverage(ctx, page)) {}

  Uses in_content() && {
    const Painting& painting = painting_of(ctx_, page_);
    add(Site::Content, cover_, painting.device_spaces, {});
    if (cover_.uncovered(kGray) && has_implicit_gray(ctx_, painting, page_.resources)) {
      add(Site::ImplicitInPage, cover_, kGray, {});
    }
    for_each_painted_form(ctx_, page_, [&](const PaintedForm& form) {
      content(Site::Content, form.stream, form.outer, {" XObject ", form.name});
    });
    for (const Dict& annotation : page_.annotations) {
      for_each_appearance(ctx_, annotation, [&](const Appearance& appearance) {
        const auto& [key, state, stream] = appearance;
        if (state) {
          content(Site::AppearanceState, stream, cover_, {" AP/", key, "/", *state});
        } else {
          content(Site::Content, stream, cover_, {" AP/", key});
        }
      });
    }
    return std::move(uses_);
  }

  // Depends on nothing but the resources and the coverage of the page.
  Uses in_resources() && {
    const Dict& resources = page_.resources;
    shadings(Site::Shading, resources, cover_);
    patterns(Site::Shading, Site::Content, resources, cover_);
    for (const auto& [name, image] : image_xobjects(ctx_, resources)) {
      const DeviceSpace* device = named_device_space(ctx_, image.dict(), "ColorSpace");
      if (device && is_used(ctx_, image)) add(Site::Image, cover_, device->bit, {" Image ", name});
    }
    for (const auto& [name, font] : entries<Dict>(ctx_, resources, "Font")) {
      if (font.get<Name>("Subtype") == "Type3" && is_used(ctx_, font)) type3_font(name, font);
    }
    for (const auto& [name, state] : entries<Dict>(ctx_, resources, "ExtGState")) {
      const auto mask = is_used(ctx_, state) ? ctx_.get<Dict>(state, "SMask") : std::nullopt;
      if (const auto form = mask ? ctx_.get<Stream>(*mask, "G") : std::nullopt) {
        soft_mask(name, *form);
      }
    }
    for (const auto& [name, kind, is_array] : device_resources(ctx_, resources)) {
      add(is_array ? Site::ResourceArray : Site::ResourceName, cover_, kind, {}, name);
    }
    return std::move(uses_);
  }

  Uses in_form_resources() && {
    for_each_painted_form(ctx_, page_, [&](const PaintedForm& form) {
      const Dict& dict = form.stream.dict();
      const Coverage cover = coverage_inside(ctx_, dict, form.outer);
      for (const auto& [name, kind, is_array] : own_device_resources(ctx_, dict)) {
        if (is_array) add(Site::FormResourceArray, cover, kind, {" XObject ", form.name}, name);
      }
    });
    return std::move(uses_);
  }

 private:
  void add(Site site, Coverage cover, DeviceSet used, Path path, std::string_view name = {}) {
    spend_work(kWorkPerVisit);
    const DeviceSet uncovered = cover.uncovered(used);
    if (uncovered == 0 || uses_.size() == kMaxFindingsPerRule) return;
    std::string joined;
    for (const std::string_view piece : path) joined += display_name(piece);
    spend_memory(sizeof(DeviceUse) + joined.size());
    uses_.push_back({site, uncovered, std::move(joined), name});
  }

  void content(Site site, const Stream& stream, Coverage outer, Path path) {
    const DeviceSet used = painting_of(ctx_, stream).device_spaces;
    if (used & ~outer.intent) add(site, coverage_inside(ctx_, stream.dict(), outer), used, path);
  }

  void group(Site site, const Dict& form, Coverage outer, Path path) {
    const auto group = resolve_page_group_dict(ctx_, form);
    const DeviceSpace* device = group ? named_device_space(ctx_, *group, "CS") : nullptr;
    if (!device) return;
    // A group cannot cover its own space, but the one around it can.
    Coverage cover = outer;
    cover.defaults |= coverage_inside(ctx_, form, outer).defaults;
    add(site, cover, device->bit, path);
  }

  void shadings(Site site, const Dict& resources, Coverage cover) {
    for (const auto& [name, shading] : entries<Dict>(ctx_, resources, "Shading")) {
      if (!is_used(ctx_, shading)) continue;
      add(site, cover, device_kind(ctx_, shading, "ColorSpace"), {" Shading ", name});
    }
  }

  void patterns(Site shading_site, Site tiling_site, const Dict& resources, Coverage cover) {
    for (const auto& [name, pattern] : entries<Object>(ctx_, resources, "Pattern")) {
      const Path path = {" Pattern ", name};
      if (!is_used(ctx_, read_as<Dict>(pattern).value_or(Dict()))) continue;
      if (const Stream* tile = pattern.get_if<Stream>()) {
        content(tiling_site, *tile, cover, path);
        for (const DeviceResource& space : own_device_resources(ctx_, tile->dict())) {
          if (space.is_array) continue;
          add(Site::PatternResource, coverage_inside(ctx_, tile->dict(), cover), space.kind, path);
        }
      } else if (const Dict* dict = pattern.get_if<Dict>()) {
        const Dict shading = ctx_.get<Dict>(*dict, "Shading").value_or(Dict());
        add(shading_site, cover, device_kind(ctx_, shading, "ColorSpace"), path);
      }
    }
  }

  void type3_font(std::string_view name, const Dict& font) {
    const Coverage cover = coverage_inside(ctx_, font, cover_);
    const Dict& resources = resources_in_force(ctx_, font, page_.resources);
    for (const auto& [glyph, procedure] : entries<Stream>(ctx_, font, "CharProcs")) {
      const Path path = {" Type3Font ", name, " CharProc ", glyph};
      content(Site::Content, procedure, cover, path);
      if (cover.uncovered(kGray) &&
          has_implicit_gray(ctx_, painting_of(ctx_, procedure), resources)) {
        add(Site::ImplicitInGlyph, coverage_inside(ctx_, procedure.dict(), cover), kGray, path);
      }
    }
    if (!own_resources(ctx_, font)) return;
    for (const auto& [key, xobject] : entries<Stream>(ctx_, resources, "XObject")) {
      group(Site::Type3Group, xobject.dict(), cover,
            {" Type3Font ", name, " XObject ", key, " Group /CS"});
    }
  }

  void soft_mask(std::string_view name, const Stream& form) {
    content(Site::Content, form, cover_, {" SMask ", name});
    group(Site::SoftMaskDetail, form.dict(), cover_, {});
    if (const std::optional<Dict>& resources = own_resources(ctx_, form.dict())) {
      const Coverage cover = coverage_inside(ctx_, form.dict(), cover_);
      shadings(Site::SoftMaskDetail, *resources, cover);
      patterns(Site::SoftMaskDetail, Site::SoftMaskPattern, *resources, cover);
    }
  }

  Context& ctx_;
  const PageView& page_;
  const Coverage cover_;
  Uses uses_;
};

struct UsesByResources : std::map<std::pair<Identity, Coverage>, Uses> {};

const Uses& uses_in_resources(Context& ctx, const PageView& page) {
  const auto [entry, is_new] = ctx.shared<UsesByResources>().try_emplace(
      {identity(page.resources), page_coverage(ctx, page)});
  if (is_new) entry->second = Search(ctx, page).in_resources();
  return entry->second;
}

}  // namespace

void for_each_uncovered_use(Context& ctx, const PageView& page,
                            support::FunctionRef<void(const DeviceUse& use)> visitor) {
  for (const DeviceUse& use : Search(ctx, page).in_content()) visitor(use);
  for (const DeviceUse& use : uses_in_resources(ctx, page)) visitor(use);
  for (const DeviceUse& use : Search(ctx, page).in_form_resources()) visitor(use);
}

}  // namespace pdf_compliance::check
