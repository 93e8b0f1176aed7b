// Lays a form tree out as pages.
#pragma once

#include <cstddef>
#include <utility>

#include "xfa/xfa-layout-engine/error.h"
#include "xfa/xfa-layout-engine/form.h"
#include "xfa/xfa-layout-engine/layout_dom.h"

namespace xfa_layout_engine::layout {

// A form fails when it nests deeper, or has more nodes once every occurrence is counted.
inline constexpr size_t kMaxDepth = 256;
inline constexpr size_t kMaxExpandedNodes = 1'000'000;
// Cells beyond this column are dropped.
inline constexpr size_t kMaxColumns = 1024;
// How often the last page area repeats. The rest is dropped, with a warning on standard error.
inline constexpr size_t kMaxContinuationPages = 500;

struct LayoutSwitches {
  // A body of positioned subforms goes on to the next page area even if it holds no value.
  bool overflow_static_body_continuation = true;
  // A page whose body is one very low positioned box is merged into the next.
  bool tiny_positioned_page_coalesce = true;
  // The same for any body, if all page areas were made at run time.
  bool continuation_runtime_instantiated_keep = true;

  // Each from the variable "XFA_" and its name in capitals.
  static LayoutSwitches from_environment();
};

// Only reads the tree, so several threads may lay out the same one. The limit of work can end a
// layout: a subtree is measured once for each width offered to it, and fixed content is repeated on
// every page.
class LayoutEngine {
 public:
  explicit LayoutEngine(const form::FormTree& tree,
                        LayoutSwitches switches = LayoutSwitches::from_environment())
      : tree_(tree), switches_(switches) {}

  // Page areas are used in document order, and the last one repeats. A form that shows nothing may
  // have no page. The variables XFA_OF_TRACE and XFA_TRACE_DOC turn on traces on standard error.
  Result<LayoutDom> layout(form::FormNodeId root) const;
  Result<std::pair<LayoutDom, LayoutProfile>> layout_with_profile(form::FormNodeId root) const;

 private:
  const form::FormTree& tree_;
  LayoutSwitches switches_;
};

}  // namespace xfa_layout_engine::layout
