#pragma once

#include <optional>

#include "base/support/functional.h"
#include "model/pdf-syntax/object/object.h"

namespace tavorine_forms {

struct WalkedField {
  pdf_syntax::Dict dict;
  // None for a dictionary that is written inside another object.
  std::optional<pdf_syntax::ObjectIdentifier> id;
  // How many fields were visited before the parent.
  std::optional<size_t> parent;
};

// Visits each dictionary under the /Fields of a form once, depth first and before its kids, down to
// kMaxFieldDepth levels. Whatever else stands in the arrays is passed over.
void walk_fields(const pdf_syntax::XRef& xref, const pdf_syntax::Dict& acroform,
                 support::FunctionRef<void(const WalkedField&)> visit);

}  // namespace tavorine_forms
