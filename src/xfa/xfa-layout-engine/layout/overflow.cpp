/*
 * Resolves the leader and trailer references of nodes to node ids. A reference is tried as an id
 * first, then as a name at each level going up, and last among the holder's own children. The
 * children of a parent are indexed by name at the first search and kept for later ones.
 */
#include "xfa/xfa-layout-engine/layout/overflow.h"

namespace xfa_layout_engine::layout {

NodeIds OverflowResolver::children_named(FormNodeId parent, std::string_view name) {
  const auto [entry, is_new] = children_.try_emplace(parent);
  ChildrenByName& by_name = entry->second;
  if (is_new) {
    for (const FormNodeId child : outline_.node(parent).children) {
      by_name[outline_.node(child).name].push_back(child);
    }
  }
  const auto found = by_name.find(name);
  // The span points into `children_`, whose lists stay put and unchanged once built.
  return found == by_name.end() ? NodeIds() : NodeIds(found->second);
}

std::optional<FormNodeId> OverflowResolver::lookup_overflow_target(FormNodeId holder,
                                                                   const std::string& reference) {
  if (reference.empty()) return std::nullopt;
  const auto& index = outline_.tree().id_index;
  if (const auto found = index.find(reference); found != index.end()) return found->second;

  for (FormNodeId current = holder;;) {
    const auto parent = outline_.parent(current);
    for (const FormNodeId candidate : children_named(parent.value_or(current), reference)) {
      // Skips the node the climb came from, so a name does not lead back to the holder or an
      // ancestor on the path. At the root, its own children are searched instead.
      if (candidate != current) return candidate;
    }
    if (!parent) return std::nullopt;
    current = *parent;
  }
}

std::unordered_set<FormNodeId> OverflowResolver::overflow_targets() {
  std::unordered_set<FormNodeId> targets;
  for (FormNodeId id = 0; id < outline_.tree().nodes.size(); ++id) {
    const form::FormNodeMeta& meta = outline_.meta(id);
    for (const auto* reference : {&meta.overflow_leader, &meta.overflow_trailer}) {
      if (!*reference) continue;
      // Leaves out rows that only the last fallback of `resolve` would find.
      if (const auto target = lookup_overflow_target(id, **reference)) targets.insert(*target);
    }
  }
  return targets;
}

std::optional<FormNodeId> OverflowResolver::resolve(FormNodeId holder,
                                                    const std::optional<std::string>& reference) {
  if (!reference || reference->empty()) return std::nullopt;
  if (const auto target = lookup_overflow_target(holder, *reference)) return target;
  // A table names its own heading row.
  const NodeIds own = children_named(holder, *reference);
  if (own.empty()) return std::nullopt;
  return own.front();
}

OverflowRefs OverflowResolver::resolve_active_overflow_refs(FormNodeId id) {
  for (std::optional<FormNodeId> holder = id; holder; holder = outline_.parent(*holder)) {
    const form::FormNodeMeta& meta = outline_.meta(*holder);
    const OverflowRefs refs{resolve(*holder, meta.overflow_leader),
                            resolve(*holder, meta.overflow_trailer)};
    // Both come from one holder: a node with only a leader ends the search without a trailer.
    // References that resolve to nothing let it go on.
    if (refs.leader || refs.trailer) return refs;
  }
  return {};
}

}  // namespace xfa_layout_engine::layout
