/*
 * Collects the uses of device colour on one page that its coverage leaves open. Search walks the
 * painted content first, adding what each piece paints with and what its resources hold, then
 * turns to the page's colour spaces and its Type 3 fonts. Every finding passes through add(),
 * which subtracts the cover and applies the limits. The visitor runs only after the search is
 * complete.
 */
#include "verify/pdf-compliance/check/colour/device_uses.h"

#include "verify/pdf-compliance/check/colour/coverage.h"
#include "verify/pdf-compliance/check/colour/painting.h"
#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

using Uses = std::vector<DeviceUse>;

struct DeviceResource {
  std::string_view name;
  DeviceSet kind;
  bool is_array;
};

// The colour spaces of a resource dictionary that are a device space or rest on one.
std::span<const DeviceResource> device_resources(Context& ctx, const Dict& resources) {
  const auto spaces = entries<Object>(ctx, resources, "ColorSpace");
  // The result is kept under the address of the entry list, so content that shares a list of
  // colour spaces does not classify it again.
  return ctx.memo(spaces.data(), [&] {
    std::vector<DeviceResource> found;
    for (const auto& [name, space] : spaces) {
      const DeviceSet kind = device_kind(ctx, space);
      if (kind != 0) found.push_back({display_name(name), kind, space.is<Array>()});
    }
    return found;
  });
}

// As " XObject Fm0". Empty for the page's own content.
std::string path_of(const Painted& content) {
  const std::string_view name = display_name(content.name);
  const std::string_view member = display_name(content.member);
  switch (content.kind) {
    case PaintKind::Page: break;
    case PaintKind::Form: return fmt::format(" XObject {}", name);
    case PaintKind::Pattern: return fmt::format(" Pattern {}", name);
    case PaintKind::SoftMask: return fmt::format(" SMask {}", name);
    case PaintKind::Appearance:
      return fmt::format(" AP/{}{}{}", name, member.empty() ? "" : "/", member);
    case PaintKind::Glyph: return fmt::format(" Type3Font {} CharProc {}", name, member);
  }
  return {};
}

// For uses that are reported at the location of the page itself.
std::string no_path() { return {}; }

class Search {
 public:
  Search(Context& ctx, const PageView& page) : ctx_(ctx), page_(page) {}

  // Can be called only on a temporary, because it moves the findings out and leaves the object
  // empty.
  Uses run() && {
    for_each_painted(ctx_, page_, [&](const Painted& content) {
      add_content(content);
      if (content.kind == PaintKind::Page) add_images(content);
      add_resources(content);
    });
    const Coverage cover = page_coverage(ctx_, page_);
    // The page's colour spaces are examined whether or not any content paints with them, under the
    // cover of the page itself.
    for (const auto& [name, kind, is_array] : device_resources(ctx_, page_.resources)) {
      add(is_array ? Site::ResourceArray : Site::ResourceName, cover, kind, no_path, name);
    }
    for (const auto& [name, font] : entries<Dict>(ctx_, page_.resources, "Font")) {
      // The fonts are read from the page's own resources, and those that are not in use are passed
      // over.
      if (font.get<Name>("Subtype") == "Type3" && is_used(ctx_, font)) add_groups(name, font);
    }
    return std::move(uses_);
  }

 private:
  // The path is made only if there is something to report.
  template <typename MakePath>
  void add(Site site, Coverage cover, DeviceSet used, MakePath make_path,
           std::string_view name = {}) {
    // Work is charged before the test, so that covered uses count towards the limit too.
    spend_work(kWorkPerVisit);
    const DeviceSet uncovered = cover.uncovered(used);
    // The cap is shared by all sites of the page. Once it is reached, later uses are dropped, and
    // those found first are kept.
    if (uncovered == 0 || uses_.size() == kMaxFindingsPerRule) return;
    std::string path = make_path();
    spend_memory(sizeof(DeviceUse) + path.size());
    uses_.push_back({site, uncovered, std::move(path), name});
  }

  void add_content(const Painted& content) {
    const auto path = [&] { return path_of(content); };
    // Starts with the spaces that painting itself selects. Content with resources other than the
    // page's also adds the device spaces recorded for its use.
    DeviceSet used = painting_of(ctx_, content).device_spaces;
    // The names in the page's own resources are reported by themselves.
    if (identity(*content.resources) != identity(page_.resources))
      used |= content.use->device_spaces;
    add(Site::Content, content.cover, used, path);
    const bool is_page = content.kind == PaintKind::Page;
    // The cover is tested first, so the content is searched for implicit gray only where gray has
    // no cover. Forms, patterns, soft masks and appearances are not tested for it.
    if ((is_page || content.kind == PaintKind::Glyph) && content.cover.uncovered(kGray) &&
        has_implicit_gray(ctx_, content)) {
      add(is_page ? Site::ImplicitInPage : Site::ImplicitInGlyph, content.cover, kGray, path);
    }
    if (content.kind == PaintKind::SoftMask) {
      // The group is judged by the cover outside the mask, since content.cover may already include
      // the blending space of this same group.
      add_group(Site::SoftMaskGroup, content.dict(), content.outer, no_path);
    }
  }

  // Those that lie deeper are left to another check.
  void add_images(const Painted& page) {
    for (const Entry<Stream>* image : page.use->images) {
      const DeviceSpace* device = named_device_space(ctx_, image->value.dict(), "ColorSpace");
      if (!device) continue;
      add(Site::Image, page.cover, device->bit,
          [&] { return fmt::format(" Image {}", display_name(image->name)); });
    }
  }

  void add_resources(const Painted& content) {
    // The returned function refers to the content, so it must be called before the content goes
    // away. add() does so at once or not at all.
    const auto path_to = [&](std::string_view kind, const auto* entry) {
      return [&content, kind, entry] {
        return fmt::format("{} {} {}", path_of(content), kind, display_name(entry->name));
      };
    };
    for (const Entry<Dict>* shading : content.use->shadings) {
      add(Site::Shading, content.cover, device_kind(ctx_, shading->value, "ColorSpace"),
          path_to("Shading", shading));
    }
    for (const Entry<Dict>* pattern : content.use->shading_patterns) {
      // A pattern without a readable shading is treated as having an empty one.
      const Dict shading = ctx_.get<Dict>(pattern->value, "Shading").value_or(Dict());
      add(Site::Shading, content.cover, device_kind(ctx_, shading, "ColorSpace"),
          path_to("Pattern", pattern));
    }
    // A form without resources of its own uses those of its surroundings, and reporting their
    // arrays here would blame the form for them.
    if (content.kind != PaintKind::Form || !own_resources(ctx_, content.dict())) return;
    for (const auto& [name, kind, is_array] : device_resources(ctx_, *content.resources)) {
      // Only arrays are reported for a form; plain device names are passed over.
      if (!is_array) continue;
      add(
          Site::FormResourceArray, content.cover, kind, [&] { return path_of(content); }, name);
    }
  }

  template <typename MakePath>
  void add_group(Site site, const Dict& form, Coverage outer, MakePath make_path) {
    const auto group = resolve_page_group_dict(ctx_, form);
    const DeviceSpace* device = group ? named_device_space(ctx_, *group, "CS") : nullptr;
    if (!device) return;
    // A group cannot cover its own space, but the one around it can.
    Coverage cover = outer;
    // Only the defaults of the form are added, not its blending space. If the form has a
    // DefaultCMYK and nothing outside covers CMYK, a group in DeviceCMYK is still covered, whereas
    // naming the space in the group alone is not enough.
    cover.defaults |= coverage_inside(ctx_, form, outer).defaults;
    add(site, cover, device->bit, make_path);
  }

  // Looks at the XObjects listed in the font's own resources, whether or not a glyph paints them.
  // Their cover is that of the page, changed by the defaults and the group of the font.
  void add_groups(const Name& name, const Dict& type3_font) {
    const std::optional<Dict>& resources = own_resources(ctx_, type3_font);
    if (!resources) return;
    const Coverage cover = coverage_inside(ctx_, type3_font, page_coverage(ctx_, page_));
    for (const Entry<Stream>& xobject : entries<Stream>(ctx_, *resources, "XObject")) {
      add_group(Site::Type3Group, xobject.value.dict(), cover, [&] {
        return fmt::format(" Type3Font {} XObject {} Group /CS", display_name(name),
                           display_name(xobject.name));
      });
    }
  }

  Context& ctx_;
  const PageView& page_;
  Uses uses_;
};

}  // namespace

void for_each_uncovered_use(Context& ctx, const PageView& page,
                            support::FunctionRef<void(const DeviceUse& use)> visitor) {
  // run() returns the list by value, so it outlives the temporary Search and lasts for the whole
  // loop.
  for (const DeviceUse& use : Search(ctx, page).run()) visitor(use);
}

}  // namespace pdf_compliance::check
