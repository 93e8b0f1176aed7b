// The /Differences array of a simple font's encoding (ISO 32000-1, 9.6.6.1).
#pragma once

#include <cstdint>
#include <utility>

#include "base/support/checked.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {

// Calls `visit(code, name)` for each name among the array's `elements` whose code fits a byte. A
// code can come more than once.
template <typename Elements, typename Visit>
void for_each_difference(Elements&& elements, Visit visit) {
  int64_t code = 0;
  for (const Object& element : elements) {
    if (const auto* number = element.get_if<Number>()) {
      code = number->as_i64();
    } else if (const auto* name = element.get_if<Name>()) {
      if (std::in_range<uint8_t>(code)) visit(static_cast<uint8_t>(code), *name);
      code = support::saturating_add(code, 1);
    }
  }
}

}  // namespace pdf_syntax
