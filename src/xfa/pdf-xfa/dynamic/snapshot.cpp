/*
 * Records the value, presence and children of each node under its id, then judges or undoes what
 * scripts did by comparing ids, so the nodes of the snapshot must keep their ids while scripts
 * run.
 */
#include "xfa/pdf-xfa/dynamic/snapshot.h"

#include "base/support/unicode.h"

namespace pdf_xfa::dynamic {

using xfa_layout_engine::form::Field;
using xfa_layout_engine::form::FormTree;

FormSnapshot::FormSnapshot(const FormTree& tree) {
  nodes_.reserve(tree.nodes.size());
  for (size_t id = 0; id < tree.nodes.size(); ++id) {
    const auto* field = tree.nodes[id].as<Field>();
    nodes_.push_back({field != nullptr ? std::optional(field->value) : std::nullopt,
                      tree.metas[id].presence, tree.nodes[id].children});
  }
}

bool FormSnapshot::is_mostly_emptied(const FormTree& tree) const {
  size_t filled = 0;
  size_t emptied = 0;
  for (size_t id = 0; id < nodes_.size(); ++id) {
    if (!nodes_[id].value || support::trim_start(*nodes_[id].value).empty()) continue;
    ++filled;
    const auto* field = tree.nodes[id].as<Field>();
    if (field != nullptr && support::trim_start(field->value).empty()) ++emptied;
  }
  // Of four filled fields, two blanked give 4 > 4 and pass, three give 6 > 4.
  return filled >= 2 && 2 * emptied > filled;
}

void FormSnapshot::restore(FormTree& tree) && {
  // Added nodes have the ids past the saved ones, and the restored child lists do not name them.
  tree.truncate(nodes_.size());
  for (size_t id = 0; id < nodes_.size(); ++id) {
    NodeState& saved = nodes_[id];
    auto* field = tree.nodes[id].as<Field>();
    if (field != nullptr && saved.value) field->value = *std::move(saved.value);
    tree.metas[id].presence = saved.presence;
    tree.nodes[id].children = std::move(saved.children);
  }
}

}  // namespace pdf_xfa::dynamic
