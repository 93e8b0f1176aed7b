// What layout needs to know of each subtree before it measures anything.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "xfa/xfa-layout-engine/error.h"
#include "xfa/xfa-layout-engine/form.h"

namespace xfa_layout_engine::layout {

using form::FormNodeId;
using NodeIds = std::span<const FormNodeId>;

inline bool is_subform_like(const form::FormNode& node) {
  return node.is<form::Subform, form::Area, form::ExclGroup>();
}

inline bool is_positioned_subform(const form::FormNode& node) {
  return is_subform_like(node) && node.layout == types::LayoutStrategy::Positioned;
}

// Borrows the tree. That one exists proves the tree no deeper than kMaxDepth, so walks may recurse.
class Outline {
 public:
  static Result<Outline> create(const form::FormTree& tree);

  const form::FormTree& tree() const { return *tree_; }
  const form::FormNode& node(FormNodeId id) const { return tree_->nodes[id]; }
  const form::FormNodeMeta& meta(FormNodeId id) const { return tree_->metas[id]; }
  std::optional<FormNodeId> parent(FormNodeId id) const { return facts_[id].parent; }
  // Whether `id` is `ancestor` or lies inside it.
  bool lies_within(FormNodeId id, FormNodeId ancestor) const;

  bool subtree_is_blank(FormNodeId id) const { return facts_[id].blank; }
  bool subtree_has_visible_body_content(FormNodeId id) const { return facts_[id].shows_anything; }
  bool subtree_has_visible_value(FormNodeId id) const { return facts_[id].shows_value; }

  // Whether a keep rule ties a node to the one that follows it.
  bool kept_together(FormNodeId id, FormNodeId next) const {
    return meta(id).keep_next_content_area || meta(next).keep_previous_content_area;
  }

  // Fails if these nodes and all inside them occur more than kMaxExpandedNodes times.
  Result<> check_size(NodeIds ids) const;
  // The length of what `expand_occur` returns.
  size_t count_occurrences(NodeIds ids) const;
  // Each id as often as it occurs in the flow, which is never for a hidden node.
  std::vector<FormNodeId> expand_occur(NodeIds ids) const;

 private:
  struct Facts {
    std::optional<FormNodeId> parent;
    uint64_t expanded_size = 0;  // of one occurrence; stops just above kMaxExpandedNodes
    uint32_t occurrences = 0;
    uint16_t levels = 0;  // 0 until the node has been examined
    bool blank = true;
    bool has_leaf = false;
    bool shows_anything = false;
    bool shows_value = false;
  };

  explicit Outline(const form::FormTree& tree) : tree_(&tree), facts_(tree.nodes.size()) {}

  bool examine(FormNodeId id, size_t levels_left);
  void summarise(FormNodeId id);
  uint32_t occurrences(FormNodeId id) const;
  uint64_t expanded_size(NodeIds ids) const;

  const form::FormTree* tree_;
  std::vector<Facts> facts_;
};

}  // namespace xfa_layout_engine::layout
