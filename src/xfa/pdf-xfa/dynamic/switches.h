// The environment variables of the script phase, which are read at each use.
#pragma once

#include "base/support/environment.h"

namespace pdf_xfa::dynamic {

inline bool is_switched_on(const char* name) { return support::environment_variable(name) == "1"; }

inline bool runtime_diag_enabled() { return is_switched_on("XFA_RUNTIME_DIAG"); }

inline bool lifecycle_tracing_enabled() {
  const std::string_view value = support::environment_variable("XFA_FLATTEN_TRACE").value_or("");
  return !value.empty() && value != "0";
}

}  // namespace pdf_xfa::dynamic
