// Where a device colour space has a definite meaning, and so may be used.
#pragma once

#include "verify/pdf-compliance/check/colour/spaces.h"

namespace pdf_compliance::check {

// The device spaces that are covered at one place, by what covers them, and transparency.
struct Coverage {
  DeviceSet defaults = 0;  // a Default space of the resources in force
  DeviceSet intent = 0;    // the output intent of the page
  DeviceSet blending = 0;  // the space of the enclosing transparency group, from PDF/A-4 on
  // Whether the page has a space to blend in: that of its group or, from PDF/A-2 on, of the output
  // intent.
  bool transparency = false;

  DeviceSet uncovered(DeviceSet used) const { return used & ~(defaults | intent | blending); }
  // For the space of a page's group, which no other group encloses.
  Coverage without_blending() const { return {defaults, intent}; }

  friend auto operator<=>(const Coverage&, const Coverage&) = default;
};

Coverage page_coverage(Context& ctx, const PageView& page);

// Inside a form, appearance, pattern or Type 3 font that is used where `outer` holds.
Coverage coverage_inside(Context& ctx, const Dict& holder, Coverage outer);

}  // namespace pdf_compliance::check
