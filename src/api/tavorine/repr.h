#pragma once

#include <optional>
#include <string>

#include "base/support/unicode.h"

namespace tavorine {

// An optional text as a `__repr__` shows it: None, or Some("text").
inline std::string debug_optional(const std::optional<std::string>& text) {
  return text ? "Some(" + support::debug_quoted(*text) + ")" : "None";
}

}  // namespace tavorine
