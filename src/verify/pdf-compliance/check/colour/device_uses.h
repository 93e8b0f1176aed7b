// The places where a page uses a device colour space that nothing covers.
#pragma once

#include "verify/pdf-compliance/check/colour/spaces.h"

namespace pdf_compliance::check {

enum class Site {
  Content,  // of the page, a form, an appearance, a tiling pattern, a glyph or a soft mask
  AppearanceState,
  ImplicitInPage,
  ImplicitInGlyph,
  Shading,
  Image,
  PatternResource,  // a name among the colour spaces of a tiling pattern
  SoftMaskDetail,   // the group, a shading or a shading pattern of a soft mask
  SoftMaskPattern,  // the content of a tiling pattern of a soft mask
  Type3Group,       // the group of an XObject of a Type 3 font
  ResourceName,     // among the page's colour spaces
  ResourceArray,
  FormResourceArray,
};

struct DeviceUse {
  Site site;
  DeviceSet spaces;
  // What follows the location of the page, as " XObject Fm0".
  std::string path;
  // The resource name of a colour space.
  std::string_view name;
};

// In the order content, painted forms, appearances, resources.
void for_each_uncovered_use(Context& ctx, const PageView& page,
                            support::FunctionRef<void(const DeviceUse& use)> visitor);

}  // namespace pdf_compliance::check
