// For rules about single resources, which hold wherever a content uses them.
#pragma once

#include "verify/pdf-compliance/check/faults.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {

// Reports what `examine(name, resource, faults)` finds in the resources of one kind that are used.
// The name is for messages, and the answer must depend on nothing but the resource.
//
//   report_used(ctx, &ContentUse::states,
//               [&](std::string_view name, const Dict& state, Faults& faults) { ... });
template <typename T, typename Examine>
void report_used(Context& ctx, std::vector<const Entry<T>*> ContentUse::*kind, Examine examine,
                 std::string (*locate)(const Painted& content) = location_of) {
  for (const PageView& page : ctx.pages()) {
    for_each_painted(ctx, page, [&](const Painted& content) {
      const std::span<const Entry<T>* const> resources = content.use->*kind;
      if (resources.empty()) return;
      const Faults& found =
          faults_among(ctx, resources, [&](const Entry<T>* resource, Faults& faults) {
            examine(display_name(resource->name), resource->value, faults);
          });
      if (!found.empty()) found.report(ctx, locate(content));
    });
  }
}

}  // namespace pdf_compliance::check
