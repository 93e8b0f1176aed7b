// Finds the nodes that are shown above and below content that continues on another page.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "xfa/xfa-layout-engine/layout/outline.h"

namespace xfa_layout_engine::layout {

struct OverflowRefs {
  std::optional<FormNodeId> leader;
  std::optional<FormNodeId> trailer;
};

class OverflowResolver {
 public:
  explicit OverflowResolver(const Outline& outline) : outline_(outline) {}

  // The nodes that some reference names by id or as a neighbour.
  std::unordered_set<FormNodeId> overflow_targets();

  // Those of the node, or of its nearest ancestor that has any.
  OverflowRefs resolve_active_overflow_refs(FormNodeId id);

 private:
  // By id, or else by name among the siblings of the holder and of each of its ancestors in turn.
  std::optional<FormNodeId> lookup_overflow_target(FormNodeId holder, const std::string& reference);
  std::optional<FormNodeId> resolve(FormNodeId holder, const std::optional<std::string>& reference);
  NodeIds children_named(FormNodeId parent, std::string_view name);

  const Outline& outline_;
  using ChildrenByName = std::unordered_map<std::string_view, std::vector<FormNodeId>>;
  std::unordered_map<FormNodeId, ChildrenByName> children_;
};

}  // namespace xfa_layout_engine::layout
