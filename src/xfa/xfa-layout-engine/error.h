#pragma once

#include <string>

#include "base/support/result.h"

namespace xfa_layout_engine {

// Content that does not fit is no error: layout fails only on a form that exceeds its limits.
struct LayoutError {
  enum class Kind { General };

  Kind kind = Kind::General;
  std::string detail;

  std::string message() const { return "General(\"" + detail + "\")"; }
};

template <typename T = void>
using Result = support::Result<T, LayoutError>;
using support::fail;

}  // namespace xfa_layout_engine
