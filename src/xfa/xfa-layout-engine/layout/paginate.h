// The page loop: which page area comes next, and which pages are kept.
#pragma once

#include <optional>
#include <vector>

#include "xfa/xfa-layout-engine/layout.h"
#include "xfa/xfa-layout-engine/layout/context.h"
#include "xfa/xfa-layout-engine/layout/page_structure.h"

namespace xfa_layout_engine::layout {

struct FilledPage {
  LayoutPage page;
  size_t fixed_count = 0;  // how many of its first boxes are the page area's own
  PageProfile profile;
};

struct PaginationOptions {
  LayoutSwitches switches;
  bool collect_profile = false;
};

// Lays `queue`, the occurrences of the body nodes, out over the page areas. Without any, pages are
// as large as `root`.
std::vector<FilledPage> paginate(Context& context, FormNodeId root,
                                 const std::vector<PageAreaInfo>& page_areas,
                                 std::vector<FormNodeId> queue, const PaginationOptions& options);

}  // namespace xfa_layout_engine::layout
