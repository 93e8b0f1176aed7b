// The places where a page uses a device colour space that nothing covers.
#pragma once

#include "verify/pdf-compliance/check/colour/spaces.h"

namespace pdf_compliance::check {

enum class Site {
  Content,
  ImplicitInPage,
  ImplicitInGlyph,
  Shading,
  Image,
  SoftMaskGroup,
  Type3Group,    // the group of an XObject of a Type 3 font
  ResourceName,  // among the page's colour spaces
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

// In the order in which they are painted, and then the page's resources.
void for_each_uncovered_use(Context& ctx, const PageView& page,
                            support::FunctionRef<void(const DeviceUse& use)> visitor);

}  // namespace pdf_compliance::check
