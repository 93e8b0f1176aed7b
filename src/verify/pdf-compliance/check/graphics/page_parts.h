// The streams that lie one step below a page, and that many rules hold for as they do for the page.
#pragma once

#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {

// Calls `visitor(stream, location)` for every appearance of the page's annotations.
template <typename Visitor>
void for_each_appearance(Context& ctx, const PageView& page, Visitor visitor) {
  if (page.annotations.empty()) return;
  const std::string location = page.location + "/Annot/AP";
  for (const Dict& annotation : page.annotations) {
    for_each_appearance(ctx, annotation, [&](const Appearance& appearance) {
      visitor(appearance.stream, location);
    });
  }
}

// The graphics states in the own resources of a form, pattern, appearance or font.
inline Entries<Dict> own_graphics_states(Context& ctx, const Dict& holder) {
  const std::optional<Dict>& resources = own_resources(ctx, holder);
  return resources ? entries<Dict>(ctx, *resources, "ExtGState") : Entries<Dict>();
}

}  // namespace pdf_compliance::check
