#pragma once

#include <optional>
#include <string>
#include <vector>

#include "xfa/xfa-layout-engine/form.h"

namespace pdf_xfa::dynamic {

// What scripts can change in a form, as it was before they ran.
class FormSnapshot {
 public:
  explicit FormSnapshot(const xfa_layout_engine::form::FormTree& tree);

  // Whether at least two fields were filled, and more than half of those are blank in `tree`.
  bool is_mostly_emptied(const xfa_layout_engine::form::FormTree& tree) const;
  // Also drops the nodes that were added since.
  void restore(xfa_layout_engine::form::FormTree& tree) &&;

 private:
  struct NodeState {
    std::optional<std::string> value;  // of a field
    xfa_layout_engine::form::Presence presence;
    std::vector<xfa_layout_engine::form::FormNodeId> children;
  };

  std::vector<NodeState> nodes_;
};

}  // namespace pdf_xfa::dynamic
