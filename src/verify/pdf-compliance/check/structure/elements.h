// The structure tree as a list.
#pragma once

#include "verify/pdf-compliance/check/context.h"
#include "verify/pdf-compliance/check/resources.h"

namespace pdf_compliance::check {

struct StructureElement {
  Dict dict;
  size_t depth;
  // As written, without role mapping. The root and references to content have none.
  std::optional<Name> type;
  std::optional<Name> parent_type;
};

// The root and every dictionary below it, each once and before its kids. Empty without a tree.
std::span<const StructureElement> structure_elements(Context& ctx);

Entries<Name> role_map(Context& ctx);

}  // namespace pdf_compliance::check
