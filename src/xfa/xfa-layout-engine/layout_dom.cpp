/*
 * Tells whether a box or its descendants hold content; an empty box is decided by its children.
 */
#include "xfa/xfa-layout-engine/layout_dom.h"

#include <algorithm>

namespace xfa_layout_engine::layout {

bool has_visible_content(const LayoutNode& node) {
  return !std::holds_alternative<std::monostate>(node.content) ||
         std::ranges::any_of(node.children, has_visible_content);
}

}  // namespace xfa_layout_engine::layout
