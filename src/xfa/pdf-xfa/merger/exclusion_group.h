#pragma once

#include <span>
#include <string_view>

#include "xfa/xfa-layout-engine/form.h"

namespace pdf_xfa::merger {

// Gives `value` to the members whose on-value it is, and empties the others. Returns how many
// changed.
inline size_t apply_exclusive_choice_value(
    xfa_layout_engine::form::FormTree& tree,
    std::span<const xfa_layout_engine::form::FormNodeId> members, std::string_view value) {
  size_t changed = 0;
  for (const auto member : members) {
    auto* field = tree.nodes[member].as<xfa_layout_engine::form::Field>();
    const std::string_view text = tree.metas[member].first_item_text == value ? value : "";
    if (field == nullptr || field->value == text) continue;
    field->value = text;
    ++changed;
  }
  return changed;
}

}  // namespace pdf_xfa::merger
