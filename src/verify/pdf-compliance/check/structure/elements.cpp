/*
 * Flattens the structure tree, by a walk along K from its root, into a cached list that the checks
 * can loop over. Each element carries its depth and its parent's type, since the list has no
 * links.
 */
#include "verify/pdf-compliance/check/structure/elements.h"

#include "verify/pdf-compliance/check/document.h"
#include "verify/pdf-compliance/check/graph.h"

namespace pdf_compliance::check {

std::span<const StructureElement> structure_elements(Context& ctx) {
  // A context has one structure tree, so no key is needed to tell results apart.
  return ctx.memo(nullptr, [&] {
    std::vector<StructureElement> elements;
    const auto root = struct_tree_root(ctx);
    if (!root) return elements;
    walk_graph(ctx, {&*root, 1}, {.children = "K"}, [&](const GraphNode& node) {
      elements.push_back({node.dict, node.depth, ctx.get<Name>(node.dict, "S"),
                          node.parent ? ctx.get<Name>(*node.parent, "S") : std::nullopt});
    });
    return elements;
  });
}

Entries<Name> role_map(Context& ctx) {
  const auto root = struct_tree_root(ctx);
  return root ? entries<Name>(ctx, *root, "RoleMap") : Entries<Name>();
}

}  // namespace pdf_compliance::check
