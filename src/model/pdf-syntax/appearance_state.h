#pragma once

#include <optional>

namespace pdf_syntax {

// The state that an annotation shows if its appearance has several (ISO 32000-1, 12.5.5): its /AS,
// or else its own /V if there is such a state, or that of its parent.
template <typename Name, typename IsState>
std::optional<Name> shown_state(std::optional<Name> as, std::optional<Name> value,
                                std::optional<Name> value_of_parent, IsState is_state) {
  if (as) return as;
  return value && is_state(*value) ? value : value_of_parent;
}

}  // namespace pdf_syntax
